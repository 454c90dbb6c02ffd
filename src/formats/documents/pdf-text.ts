import { getDocumentProxy } from 'unpdf';
import { capInflate } from './capped-inflate.js';
import { PAGE_WITHOUT_TEXT } from './missing-text.js';
import { entriesOf, linesOfPage } from './pdf-page.js';

interface Options {
  readonly maxPages: number;
  readonly maxChars: number;
}

/** The texts of all pages. Refuses a PDF that holds more than it may. Belongs into a thread of its own. */
export const pdfText = (bytes: Uint8Array, options: Options): Promise<string> =>
  new Promise((resolve, reject) => {
    capInflate(() => reject(new Error('This PDF is too large to be read once it is unpacked.')));
    readPages(bytes, options).then(resolve, reject);
  });

async function readPages(bytes: Uint8Array, { maxPages, maxChars }: Options): Promise<string> {
  let lacksCharacters = false;
  let isEmpty = true;
  const Tables = class {
    async fetch({ kind }: { kind: string }): Promise<never> {
      lacksCharacters ||= kind === 'cMapUrl';
      throw new Error('There are no tables of fonts here.');
    }
  };
  const document = await getDocumentProxy(new Uint8Array(bytes), { verbosity: 0, BinaryDataFactory: Tables }).catch(
    explainLocked,
  );
  try {
    if (document.numPages > maxPages) throw new Error(`PDF conversion is limited to ${maxPages} pages.`);
    let text = '';
    for (let number = 1; number <= document.numPages; number++) {
      const page = await document.getPage(number);
      const { items } = await page.getTextContent();
      const lines = [linesOfPage(items), ...entriesOf(await page.getAnnotations())].filter(Boolean).join('\n');
      text += `\nPage ${number}\n${lines || PAGE_WITHOUT_TEXT}`;
      isEmpty &&= lines === '';
      if (text.length > maxChars) throw new Error('PDF text exceeds the conversion limit.');
      if (lacksCharacters) throw new Error(foreignCharacters);
    }
    return isEmpty ? '' : text;
  } finally {
    await document.loadingTask.destroy();
  }
}

/** Refuses a PDF whose text would come without these characters. */
const foreignCharacters =
  'This PDF does not say itself which Chinese, Japanese or Korean characters it shows. Print it into a new PDF and convert that one.';

function explainLocked(error: unknown): never {
  const isLocked = error instanceof Error && error.name === 'PasswordException';
  throw isLocked ? new Error('This PDF is protected by a password. Save a copy without one and convert that.') : error;
}
