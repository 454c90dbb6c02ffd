import { threadWork } from '../../kernel/threads/thread-work.js';
import { reportHtml } from './page.js';
import { readReportSource } from './source.js';

export const work = threadWork({
  /** The file comes back with its text. */
  read: async (path: string, file: Uint8Array) => ({ source: await readReportSource(path, file), file }),
  /** The page in UTF-8. It shows the file where that is a picture. */
  write: async (html: string, path: string, picture?: Uint8Array): Promise<Uint8Array> => {
    const images = picture ? (await readReportSource(path, picture)).images : [];
    return Buffer.from(reportHtml(html, { name: path, images }));
  },
});
