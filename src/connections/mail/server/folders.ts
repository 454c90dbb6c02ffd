import type { MailFoldersSchema } from '../../../contracts/connections/mail.js';
import { jsonBytes } from '../../../contracts/request.js';
import { cutText } from '../../../kernel/text.js';
import { type ImapServer, withImap } from './imap.js';

const MAX_FOLDERS = 50;
const MAX_NAME = 500;
const MAX_BYTES = 7_000;

export const listFolders = (server: ImapServer): Promise<MailFoldersSchema> =>
  withImap(server, async (client) => {
    const listed = await client.list({ listOnly: true });
    const folders = listed
      .filter(({ path }) => path.length <= MAX_NAME)
      .slice(0, MAX_FOLDERS)
      .map(({ path, name, flags }) => ({
        path,
        name: cutText(name, { units: MAX_NAME }),
        selectable: ![...flags].some((flag) => flag.toLowerCase() === '\\noselect'),
      }));
    while (jsonBytes(folders) > MAX_BYTES) folders.pop();
    return { folders, truncated: folders.length < listed.length };
  });
