import { expect, test } from 'vitest';
import { mailAgentOperations, mailCapability, mailInputs, mailOperations } from './mail.js';

const id = '00000000-0000-4000-8000-000000000001';

test('a search needs nothing but the account', () => {
  const search = mailInputs['mail.search'];
  expect(search.parse({ id })).toEqual({ id, mailbox: 'INBOX', limit: 10 });
  search.parse({ id, since: '2024-02-29', limit: 25 });
  for (const since of ['2026-1-2', '2026-02-29', '2026-01-02T00:00:00Z']) {
    expect(() => search.parse({ id, since })).toThrow('since');
  }
  expect(() => search.parse({ id, limit: 26 })).toThrow('limit');
});

test('a message has 1 to 20 recipients and a subject of one line; sending it must be confirmed', () => {
  const message = { id, to: Array(20).fill('you@example.com'), subject: '', text: 'Hello' };
  const prepare = mailInputs['mail.prepare'];
  prepare.parse(message);
  expect(() => prepare.parse({ ...message, to: Array(21).fill('you@example.com') })).toThrow('to');
  expect(() => prepare.parse({ ...message, to: ['you@example.com\nBcc: all@example.com'] })).toThrow('to');
  expect(() => prepare.parse({ ...message, subject: 'a\nBcc: all@example.com' })).toThrow('subject');

  const send = { id, draftId: id, expectedRevision: 1 };
  mailInputs['mail.send'].parse({ ...send, confirm: true });
  expect(() => mailInputs['mail.send'].parse({ ...send, confirm: false })).toThrow('confirm');
});

test('what sends, drafts included, needs the right to send', () => {
  expect(mailOperations.filter((operation) => mailCapability(operation) === 'mail.send')).toEqual([
    'mail.prepare',
    'mail.drafts',
    'mail.send',
  ]);
  expect(mailAgentOperations).not.toContain('mail.send');
});
