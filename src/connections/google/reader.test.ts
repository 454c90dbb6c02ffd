import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { refusal } from '../../../tests/kit/google.js';
import { ConnectionReadSchema } from '../../contracts/connections/reads.js';
import { id, openGoogleLab, openOver } from './google-lab.fixture.js';

async function openReader() {
  const lab = await openGoogleLab();
  await lab.signIn();
  const read = async (request: object, signal?: AbortSignal) => {
    const value = await lab.reader.read(ConnectionReadSchema.parse({ id, ...request }), signal);
    return { ...value, data: value.format === 'json' ? JSON.parse(value.content) : value.content };
  };
  return { ...lab, read };
}

test('mail is told as text, once, with what was left out of it', async () => {
  const { read, google } = await openReader();
  google.instead.push({ path: '/messages/m2', answer: refusal(404, 'notFound') });
  const page = await read({ action: 'gmail.search', limit: 2 });
  expect(page).toMatchObject({
    nextPageToken: '2',
    data: { messages: [{ id: 'm1', from: 'Mira <mira@north.example>' }] },
  });
  expect(page.data.messages).toHaveLength(1);
  expect((await read({ action: 'gmail.search', query: 'nothing' })).data).toEqual({ messages: [] });

  const latest = await read({ action: 'gmail.message', messageId: 'm1' });
  expect(latest).toMatchObject({ partial: false, source: expect.stringContaining('/gmail/v1/users/me/messages/m1') });
  expect(latest.data).toMatchObject({
    text: 'The harbour costs 4,200 euros.',
    attachments: [{ filename: 'offer.pdf', downloaded: false }],
  });
  const thread = await read({ action: 'gmail.thread', threadId: 't1' });
  expect(thread.data.messages[1].text).toBe('Too much.\n\nAna & Co');
  const long = await read({ action: 'gmail.message', messageId: 'm3' });
  expect(long).toMatchObject({ partial: true, data: { textTruncated: true } });
  expect((await read({ action: 'gmail.message', messageId: 'm2', view: 'full' })).data.mime).toContain(
    'As it was sent.',
  );
  expect((await read({ action: 'gmail.message', messageId: 'm1', view: 'full' })).data.mimeOmitted).toContain(
    'attachments',
  );
  await expect(read({ action: 'gmail.message', messageId: '..' })).rejects.toThrow('not-found');
  await expect(read({ action: 'gmail.message', messageId: '../../drive/v3/files' })).rejects.toThrow('not-found');
});

const text = (words: string, type = 'plain') => ({
  mimeType: `text/${type}`,
  body: { data: Buffer.from(words).toString('base64url') },
});
const several = (kind: string, ...parts: object[]) => ({ mimeType: `multipart/${kind}`, parts });

test.each([
  [
    'no words of somebody else, which are attached',
    several('mixed', text('Look at this.'), { mimeType: 'message/rfc822', parts: [text('Pay me.')] }),
    { text: 'Look at this.', attachments: [{ mimeType: 'message/rfc822' }] },
  ],
  [
    'a page beside a blank text, and the footer of a list',
    several('mixed', several('alternative', text(' '), text('<p>On Thursday.', 'html')), text('Our list')),
    { text: 'On Thursday.\n\nOur list', attachments: [] },
  ],
  [
    'a page beside a text that only asks to look at it, and an invitation',
    several(
      'alternative',
      text('Open it in the browser.'),
      text('<p>Gate 7.', 'html'),
      text('DTSTART:2027', 'calendar'),
    ),
    { text: 'Gate 7.\n\nDTSTART:2027', attachments: [] },
  ],
])('a mail says %s', async (_, payload, expected) => {
  const { read, google } = await openReader();
  google.instead.push({ path: '/messages/m9', answer: { status: 200, body: { id: 'm9', payload } } });
  expect((await read({ action: 'gmail.message', messageId: 'm9' })).data).toMatchObject(expected);
});

test('all headers of a mail can be read, also where its attachments stay at Google', async () => {
  const { read, google } = await openReader();
  const headers = [{ name: 'List-Unsubscribe', value: '<https://list.example/leave>' }];
  const payload = { ...several('mixed', text('Hi'), { mimeType: 'image/png', filename: 'a.png' }), headers };
  const body = { id: 'm9', snippet: 'It&#39;s &lt;5 &amp;amp;', payload };
  google.instead.push({ path: '/messages/m9', answer: { status: 200, body } });
  const { data } = await read({ action: 'gmail.message', messageId: 'm9', view: 'full' });
  expect(data).toMatchObject({ headers, mimeOmitted: expect.any(String), snippet: "It's <5 &amp;" });
});

test('a week of the calendar, and files of shared drives, are read; nothing is fetched that is too large', async () => {
  const { read, google } = await openReader();
  const week = { timeMin: '2027-01-04T00:00:00+01:00', timeMax: '2027-01-11T00:00:00+01:00' };
  const { events } = (await read({ action: 'calendar.events', ...week })).data;
  expect(events.map(({ summary }: { summary: string }) => summary)).toEqual(['Board meeting', 'Dentist']);
  const reversed = { timeMin: week.timeMax, timeMax: week.timeMin };
  await expect(read({ action: 'calendar.events', ...reversed })).rejects.toThrow('timeMax must be later');

  const { files } = (await read({ action: 'drive.search' })).data;
  expect(files[0]).toMatchObject({ id: 'd1', name: 'Plan' });
  const content = async (fileId: string) => (await read({ action: 'drive.content', fileId })).data;
  expect([await content('d1'), await content('d2')]).toEqual(['The plan: open the harbour in May.', '# Notes']);
  google.asked.length = 0;
  await expect(content('d3')).rejects.toThrow('unsupported-format');
  await expect(content('d4')).rejects.toThrow('too-large');
  await expect(content('d5')).rejects.toThrow('unsupported-format');
  expect(google.asked.filter((path) => /alt=media|export/.test(path))).toEqual([]);
});

test('four reads at once renew a token once, and the account stays as it was', async () => {
  const { read, google, accounts } = await openReader();
  const before = accounts.get(id);
  google.expire();
  await Promise.all([1, 2, 3, 4].map((limit) => read({ action: 'calendar.list', limit })));
  expect(google.grants).toEqual(['authorization_code', 'refresh_token']);
  expect(accounts.get(id)).toEqual(before);
});

test('an ill token server signs nobody out, a withdrawn sign-in does', async () => {
  const { read, google, accounts, signIn } = await openReader();
  google.expire();
  google.instead.push({ path: '/token', answer: { status: 503 } });
  await expect(read({ action: 'calendar.list' })).rejects.toThrow('unreachable');
  expect(accounts.get(id).auth).toBe('authorized');
  google.expire({ forGood: true });
  await expect(read({ action: 'calendar.list' })).rejects.toThrow('has to sign in again');
  expect(accounts.get(id).auth).toBe('needs-login');
  expect(await signIn()).toMatchObject({ state: 'succeeded' });
  await read({ action: 'calendar.list' });
});

test.each([
  ['another client', 'client.json', (client: object) => ({ installed: { ...client, client_id: 'other.example' } })],
  ['another computer', `credentials/${id}.enc`, () => 'Nobody here can read this.'],
])('who was signed in with %s is asked to sign in again', async (_, file, contentOf) => {
  const { google, ...lab } = await openReader();
  await writeFile(join(lab.directory, file), JSON.stringify(contentOf(google.client.installed)));
  google.expire();
  const { reader, accounts } = await openOver({ google, ...lab });
  await expect(reader.read({ id, action: 'calendar.list', limit: 1 })).rejects.toThrow('has to sign in again');
  expect(accounts.get(id).auth).toBe('needs-login');
});

test('Google is asked again when it wants that, but nobody waits for minutes', async () => {
  const { read, google } = await openReader();
  const limited = (seconds: string) => refusal(403, 'rateLimitExceeded', { 'retry-after': seconds });
  google.instead.push(
    { path: '/drive/', answer: limited('0') },
    { path: '/drive/', answer: refusal(429, '', { 'retry-after': '0' }) },
  );
  expect((await read({ action: 'drive.metadata', fileId: 'd2' })).data.name).toBe('notes.md');
  google.instead.push({ path: '/drive/', answer: limited('21') });
  await expect(read({ action: 'drive.metadata', fileId: 'd2' })).rejects.toThrow('asked too often');
  google.instead.push({ path: '/drive/', answer: refusal(403, 'dailyLimitExceeded') });
  await expect(read({ action: 'drive.metadata', fileId: 'd2' })).rejects.toThrow('used up');

  const stopping = new AbortController();
  google.instead.push({ path: '/drive/', answer: new Promise(() => {}) });
  const stopped = read({ action: 'drive.metadata', fileId: 'd2' }, stopping.signal);
  await vi.waitFor(() => expect(google.instead).toEqual([]));
  stopping.abort();
  await expect(stopped).rejects.toThrow('cancelled');
});

test('a check tells each service by itself', async () => {
  const { reader, google, accounts, signIn } = await openReader();
  await signIn({ without: ['calendar.readonly'] });
  google.instead.push({ path: '/gmail/', answer: { status: 500 } });
  await reader.check(id);
  const statuses = () => accounts.inspect(id).capabilities.map(({ status }) => status);
  expect(statuses()).toEqual(['unreachable', 'missing-scope', 'available']);
  google.instead.push({ path: '/gmail/', answer: refusal(403, 'domainPolicy') });
  google.instead.push({ path: '/drive/', answer: refusal(403, 'accessNotConfigured') });
  await reader.check(id);
  expect(statuses()).toEqual(['admin-required', 'missing-scope', 'error']);
});
