import { expect, test } from 'vitest';
import { imapPassword, type Message, startImap } from '../mail-servers.fixture.js';
import { listFolders } from './folders.js';
import { type SearchFilters, type SearchPlace, searchMailbox } from './search.js';

const letter = (uid: number, { subject = `Letter ${uid}`, ...more }: Partial<Message> & { subject?: string } = {}) => ({
  uid,
  raw: `From: Ada <ada@example.com>, bob@example.com\r\nSubject: ${subject}\r\nDate: whenever\r\n\r\nHello`,
  ...more,
});

async function openInbox(messages: Message[], uidnext = 1) {
  const { config } = await startImap({ uidnext, messages });
  const server = { ...config, password: imapPassword };
  const search = (filters: Partial<SearchFilters> = {}, place: SearchPlace | null = null) =>
    searchMailbox(server, { mailbox: 'INBOX', limit: 10, ...filters }, place);
  return {
    search,
    /** Follows a search to its end, and gives the UIDs of each page. */
    async pages(filters: Partial<SearchFilters> = {}) {
      const pages: number[][] = [];
      let place: SearchPlace | null = null;
      do {
        const { messages, next } = await search(filters, place);
        pages.push(messages.map(({ uid }) => uid));
        place = next;
      } while (place);
      return pages;
    },
  };
}

test('goes through a mailbox from the newest message to the oldest, a stretch at a time', async () => {
  const { search, pages } = await openInbox(
    [1, 10, 3_000, 3_001, 4_999, 5_000].map((uid) => letter(uid)),
    5_001,
  );
  expect(await search({ limit: 2 })).toEqual({
    ...{ mailbox: 'INBOX', uidValidity: '1', searchedUidRange: '3001:5000', next: { before: 4_999, validity: '1' } },
    messages: [5_000, 4_999].map((uid) => ({
      ...{ uid, subject: `Letter ${uid}`, from: 'ada@example.com, bob@example.com', date: 'whenever' },
      size: expect.any(Number),
    })),
  });
  expect(await pages({ limit: 2 })).toEqual([[5_000, 4_999], [3_001, 3_000], [], [10, 1]]);
  expect(await pages({ subject: 'Letter 10' })).toEqual([[], [], [10]]);
  await expect(search({}, { before: 9, validity: '2' })).rejects.toThrow('mailbox changed');
});

test('a subject can be read that does not say its characters', async () => {
  const { search } = await openInbox([letter(1, { subject: 'Gr\xfc\xdfe' })]);
  expect((await search()).messages).toMatchObject([{ subject: 'Grüße' }]);
});

test('an empty mailbox has been searched', async () => {
  const { search } = await openInbox([]);
  expect(await search()).toMatchObject({ messages: [], searchedUidRange: '1:1', next: null });
});

test('finds what the filters say, and takes no commands from them', async () => {
  const { pages, search } = await openInbox([
    letter(1, { flags: ['\\Seen'], internaldate: '01-Jan-2027 00:30:00 +0800' }),
    letter(2, { internaldate: '31-Dec-2026 23:30:00 +0000' }),
  ]);
  expect(await pages({ unseen: true })).toEqual([[2]]);
  expect(await pages({ unseen: false })).toEqual([[1]]);
  expect(await pages({ since: '2027-01-01' })).toEqual([[1]]);
  expect(await pages({ from: 'x" ALL OR ALL "' })).toEqual([[]]);
  await expect(search({ from: 'x\r\nA1 LOGOUT' })).rejects.toThrow();
});

test('what does not fit on a page comes first on the next one', async () => {
  const { pages } = await openInbox(
    Array.from({ length: 25 }, (_, uid) => letter(uid + 1, { subject: '"'.repeat(400) })),
  );
  const found = await pages({ limit: 25 });
  expect(found.length).toBeGreaterThan(1);
  expect(found.flat()).toEqual(Array.from({ length: 25 }, (_, index) => 25 - index));
});

test('folders of any number and name fit one answer', async () => {
  const names = ['Größe', 'a'.repeat(501), ...Array.from({ length: 60 }, (_, index) => `Folder ${index}`)];
  const { config } = await startImap({}, Object.fromEntries(names.map((name) => [name, {}])));
  const { folders, truncated } = await listFolders({ ...config, password: imapPassword });
  expect([folders.length, truncated]).toEqual([50, true]);
  expect(folders[0]).toEqual({ path: 'INBOX', name: 'INBOX', selectable: true });
});
