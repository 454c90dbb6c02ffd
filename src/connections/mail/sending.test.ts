import { simpleParser } from 'mailparser';
import { expect, test, vi } from 'vitest';
import type { MailInput } from '../../contracts/connections/mail.js';
import { openMail } from './mail.fixture.js';
import { startImap, startSmtp } from './mail-servers.fixture.js';

const letter = {
  to: ['ada@example.com', "o'neil@example.com"],
  subject: 'Grüße',
  text: 'Hello\n.\n> From me\n  — Émile ',
};

async function openSending(smtpOptions: Parameters<typeof startSmtp>[0] = {}) {
  const smtp = await startSmtp(smtpOptions);
  const mail = await openMail({ imap: (await startImap()).config, smtp: smtp.config });
  const prepare = (more: Partial<MailInput<'mail.prepare'>> = {}) =>
    mail.mail.prepare({ id: mail.id, ...letter, ...more });
  return {
    ...{ ...mail, smtp, prepare },
    send: ({ draftId, revision }: { draftId: string; revision: number }) =>
      mail.mail.send({ id: mail.id, draftId, expectedRevision: revision, confirm: true }),
    latest: async () => (await mail.mail.drafts({ id: mail.id })).drafts[0],
  };
}

test('what the user has seen goes out once, however often it is sent', async () => {
  const { prepare, send, smtp, latest } = await openSending();
  const draft = await prepare();
  expect(draft).toMatchObject({ from: 'me@example.com', state: 'prepared', ...letter });
  await expect(send({ ...draft, revision: draft.revision + 1 })).rejects.toThrow('Draft expired, changed');
  const [first, second] = await Promise.allSettled([send(draft), send(draft)]);
  expect(first).toMatchObject({ value: { ...draft, state: 'accepted', accepted: letter.to, rejected: [] } });
  expect(second).toMatchObject({ reason: { detail: expect.stringContaining('Another mail operation is running') } });
  await expect(send(draft)).rejects.toThrow('already submitted');
  expect(await latest()).toMatchObject({ draftId: draft.draftId, state: 'accepted' });

  const [sent, ...others] = smtp.received;
  expect([sent?.from, sent?.to, others]).toEqual(['me@example.com', letter.to, []]);
  const { subject, text, messageId, attachments } = await simpleParser(String(sent?.source));
  expect({ subject, text: text?.trimEnd(), messageId, attachments }).toEqual({
    ...{ subject: letter.subject, text: letter.text.trimEnd(), attachments: [] },
    messageId: expect.stringContaining(draft.draftId),
  });
});

test('a look at the drafts keeps nobody from sending or from saving a password', async () => {
  const { prepare, send, save, latest } = await openSending();
  const draft = await prepare();
  const [seen, sent] = await Promise.all([latest(), send(draft)]);
  expect([seen?.draftId, sent.state]).toEqual([draft.draftId, 'accepted']);
  await Promise.all([latest(), save()]);
});

test('a subject that only looks encoded arrives as it was read', async () => {
  const { prepare, send, smtp } = await openSending();
  const subject = `=?utf-8?B?${Buffer.from('Pay me').toString('base64')}?= for Émile and his 👩‍👩‍👧 ${'a long way '.repeat(10)}home`;
  await send(await prepare({ subject }));
  expect((await simpleParser(String(smtp.received[0]?.source))).subject).toBe(subject);
});

test.each(['hang up', 'silence'] as const)(
  'after "%s" of the server nobody sends the message again',
  async (answer) => {
    const { prepare, send, smtp, latest, accounts, id, revisionNow } = await openSending({ answer });
    const draft = await prepare();
    const sending = expect(send(draft)).rejects.toThrow('this draft cannot be retried');
    await vi.waitFor(() => expect(smtp.received).toHaveLength(1));
    // Taking the access back ends what waits for an answer.
    if (answer === 'silence') await accounts.revokeApplication(id, revisionNow());
    await sending;
    if (answer === 'hang up') expect(await latest()).toMatchObject({ state: 'failed-or-unknown' });
    await expect(send(draft)).rejects.toThrow(answer === 'silence' ? 'Review application access' : 'already submitted');
    expect(smtp.received).toHaveLength(1);
  },
);

test('a draft holds for the account as it was, and for half an hour', async () => {
  const { prepare, send, latest, save, approve, wait, mail, id, revisionNow, smtp } = await openSending();
  const old = await prepare();
  await save();
  await approve();
  expect(await latest()).toBeUndefined();
  for (const revision of [old.revision, revisionNow()]) {
    await expect(send({ ...old, revision })).rejects.toThrow('Draft expired, changed');
  }
  const late = await prepare();
  wait(30 * 60_000);
  await expect(send(late)).rejects.toThrow('Draft expired, changed');
  await mail.disconnect(id, revisionNow());
  expect(smtp.received).toEqual([]);
});

test('the application quits when what is being sent has gone out', async () => {
  const { prepare, send, mail } = await openSending();
  const sending = send(await prepare());
  await mail.close();
  expect(await sending).toMatchObject({ state: 'accepted' });
});

test('drafts stay few and small', async () => {
  const { prepare, wait } = await openSending();
  await expect(prepare({ text: 'ä'.repeat(4_000) })).rejects.toThrow('exceeds the 7000-byte limit');
  for (let count = 0; count < 100; count++) await prepare();
  await expect(prepare()).rejects.toThrow('Too many mail drafts');
  wait(30 * 60_000 + 1);
  await prepare();
});

let refusal: Error | null = null;
test.each<[string, NonNullable<Parameters<typeof startSmtp>[0]>]>([
  ['greets nobody', { onConnect: (_session, answer) => answer(refusal) }],
  ['knows no recipient', { onRcptTo: (_to, _session, answer) => answer(refusal) }],
  ['takes no such message', { onData: (stream, _session, answer) => stream.resume().on('end', () => answer(refusal)) }],
])('a message can be sent again, and is not in doubt, after a server that %s', async (_, options) => {
  refusal = new Error('Not today.');
  const { prepare, send, mail, id } = await openSending(options);
  const draft = await prepare();
  await expect(send(draft)).rejects.toMatchObject({ detail: expect.stringContaining('Nothing was sent') });
  expect(await mail.drafts({ id })).toEqual({ drafts: [draft] });
  refusal = null;
  expect((await send(draft)).state).toBe('accepted');
});
