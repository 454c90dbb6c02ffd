import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { imapPassword, smtpPassword, startImap, startSmtp } from '../../src/connections/mail/mail-servers.fixture.js';
import { describeWith, start, startBus } from '../../src/platform/programs.fixture.js';
import { startApplication } from '../kit/application.js';
import { openWorkingHost } from './working-host.js';

const capabilities = ['mail.read', 'mail.send'];
const id = crypto.randomUUID();
const letter = { to: ['ada@example.com'], subject: 'Re: Lunch', text: 'With pleasure.' };

async function expectNoPasswords(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const text = entry.isFile() ? await readFile(join(entry.parentPath, entry.name), 'latin1') : '';
    for (const password of [imapPassword, smtpPassword]) expect(text).not.toContain(password);
  }
}

test('an agent reads mail and writes an answer, which only the user sends', async () => {
  const raw = 'From: ada@example.com\r\nSubject: Lunch\r\n\r\nAt noon?';
  const imap = await startImap({ messages: [{ uid: 1, raw }] });
  const smtp = await startSmtp();
  const { data, home, directory, approve, provider, createAgent, begin, ended, revisionOf } = await openWorkingHost();
  const mailConfiguration = { email: 'me@example.com', imap: imap.config, smtp: smtp.config };
  await data('connections.create', { id, connectorId: 'standard-mail', label: 'Work', mailConfiguration });
  await data('mail.credentials.save', { id, expectedRevision: 1, imapPassword, smtpPassword });
  await data('mail.test', { id, expectedRevision: 2 });
  await approve(id, capabilities);
  const connections = [{ connectionId: id, capabilities }];
  const resourceSelection = { tools: ['ruruvevev'], plugins: [], skills: [], connections };
  const agentId = await createAgent({ name: 'Writer', resourceSelection });

  const message = { call: 'mail_message', arguments: { id, uid: 1, uidValidity: '1' } };
  const sending = { operation: 'mail.send', input: { id, draftId: id, expectedRevision: 4, confirm: true } };
  provider.script(
    [{ call: 'mail_search', arguments: { id, from: 'ada' } }],
    [message],
    [{ call: 'mail_prepare', arguments: { id, ...letter } }],
    [{ call: 'ruruvevev', arguments: sending }],
    [{ text: 'Please review it.' }],
  );
  await ended(await begin(agentId));
  const answers = () =>
    (provider.requests.at(-1)?.messages ?? [])
      .filter(({ role }) => role === 'tool')
      .map(({ text }) => JSON.parse(text));
  expect(answers()).toMatchObject([
    { data: { messages: [{ uid: 1, subject: 'Lunch', from: 'ada@example.com' }] } },
    { data: { text: 'At noon?' } },
    { data: { state: 'prepared' } },
    { error: { code: 'AGENT_PROTECTED', message: expect.stringContaining('reviewed sending') } },
  ]);
  const [draft] = (await data('mail.drafts', { id })).drafts;
  expect([draft, smtp.received]).toMatchObject([letter, []]);
  const reviewed = { id, draftId: draft.draftId, expectedRevision: draft.revision, confirm: true };
  expect(await data('mail.send', reviewed)).toMatchObject({ state: 'accepted', accepted: letter.to });
  expect(smtp.received).toHaveLength(1);

  await data('agents.newSession', { agentId });
  const silence = imap.silence('UID FETCH');
  provider.script([message], [message], [{ text: 'No access.' }]);
  const run = await begin(agentId);
  const { ended: hungUp } = await silence;
  await data('connections.access.revoke', { id, expectedRevision: await revisionOf(id) });
  await hungUp;
  await ended(run);
  expect(answers()).toMatchObject([{ ok: false }, { ok: false }]);
  for (const folder of [home, directory]) await expectNoPasswords(folder);
});

describeWith(['dbus-daemon', 'gnome-keyring-daemon'], 'with a keychain', () => {
  test('a host that is killed while it sends a message never sends it again, and leaves no password behind', async () => {
    const imap = await startImap();
    const smtp = await startSmtp({ answer: 'silence' });
    const bus = { DBUS_SESSION_BUS_ADDRESS: await startBus() };
    const application = await startApplication(bus);
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.DBUS_SESSION_BUS_ADDRESS);
    vi.stubEnv('HOME', application.directory);
    void start('gnome-keyring-daemon', ['--unlock', '--foreground', '--components=secrets'], 'password');

    const mailConfiguration = { email: 'me@example.com', imap: imap.config, smtp: smtp.config };
    await application.ask('connections.create', { id, connectorId: 'standard-mail', label: 'Work', mailConfiguration });
    const save = () =>
      application.ask('mail.credentials.save', { id, expectedRevision: 1, imapPassword, smtpPassword });
    const { revision: saved } = await vi.waitFor(save, 10_000);
    const { revision: expectedRevision } = await application.ask('mail.test', { id, expectedRevision: saved });
    await application.ask('connections.access.approve', { id, expectedRevision, capabilities, confirm: true });
    const { draftId, revision } = await application.ask('mail.prepare', { id, ...letter });
    const send = { id, draftId, expectedRevision: revision, confirm: true } as const;
    const sending = application.invoke('mail.send', send);
    await vi.waitFor(() => expect(smtp.received).toHaveLength(1), 30_000);
    await application.kill();
    await sending;

    await application.start();
    const doubtful = [{ draftId, to: letter.to, startedAt: expect.any(String) }];
    expect(await application.ask('mail.drafts', { id })).toEqual({ drafts: [], doubtful });
    expect((await application.refusal('mail.send', send)).message).toContain('Prepare and review a new draft');
    expect(smtp.received).toHaveLength(1);
    await expectNoPasswords(application.directory);
    expect(application.output).not.toContain('open sesame');
  });
});
