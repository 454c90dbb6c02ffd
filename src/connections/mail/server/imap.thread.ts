import { threadWork } from '../../../kernel/threads/thread-work.js';
import { listFolders } from './folders.js';
import { type ImapServer, openMailbox, withImap } from './imap.js';
import { readMessage } from './message.js';
import { searchMailbox } from './search.js';

const checkInbox = (server: ImapServer) =>
  withImap(server, async (client) => {
    await openMailbox(client, 'INBOX');
  });

export const work = threadWork({ checkInbox, listFolders, searchMailbox, readMessage });
