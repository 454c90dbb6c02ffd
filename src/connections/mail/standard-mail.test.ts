import { expect, test } from 'vitest';
import { openMail } from './mail.fixture.js';
import { imapPassword, smtpPassword, startImap, startSmtp } from './mail-servers.fixture.js';

const refusing = (text: string) => expect.objectContaining({ code: 'CONNECTION_READ_FAILED', detail: text });
const GENERAL = refusing(
  'Mail operation failed. Check server, TLS certificate, credentials and access; no provider details or passwords are exposed.',
);

test('a test says what works, and keeps the approval as long as that is the same', async () => {
  const smtp = await startSmtp();
  const { accounts, id, mail, revisionNow, mailConfiguration, save } = await openMail({
    imap: (await startImap()).config,
    smtp: smtp.config,
  });
  await mail.check(id);
  const { revision } = await accounts.approveApplication(id, revisionNow(), ['mail.read', 'mail.send']);
  expect(await mail.check(id)).toEqual({
    ...{ id, revision, imapVerified: true, smtpVerified: true, smtpError: null, mailSent: false },
  });
  expect(accounts.applicationBindings()).toEqual([{ connectionId: id, capabilities: ['mail.read', 'mail.send'] }]);

  const broken = { ...mailConfiguration, smtp: { ...smtp.config, username: 'nobody' } };
  await accounts.configure({ id, expectedRevision: revisionNow(), mailConfiguration: broken });
  await expect(mail.check(id)).rejects.toEqual(
    refusing('Server settings changed. Re-enter mail passwords before testing.'),
  );
  await save();
  expect(await mail.check(id)).toMatchObject({
    ...{ imapVerified: true, smtpVerified: false },
    smtpError: expect.stringMatching(/^SMTP: The server refused the user name.* IMAP remains available\.$/),
  });
  expect(accounts.get(id)).toMatchObject({ auth: 'authorized', grantedScopes: ['mail.read'], applicationGrant: null });
  await expect(mail.folders({ id })).rejects.toEqual(refusing('Review application access for this mail capability.'));
  expect(smtp.received).toEqual([]);
});

test('passwords go to no server that nobody vouches for, and to none in the clear', async () => {
  const imap = await startImap();
  const heard: string[] = [];
  const clear = await startSmtp({
    ...{ secure: false, disabledCommands: ['STARTTLS'], allowInsecureAuth: true },
    onAuth: ({ username = '' }, _session, answer) => {
      heard.push(username);
      answer(null, { user: username });
    },
  });
  const { accounts, id, mail, revisionNow, mailConfiguration, save } = await openMail({
    imap: imap.config,
    smtp: clear.config,
  });
  expect(await mail.check(id)).toMatchObject({ smtpVerified: false });
  expect(heard).toEqual([]);
  const strange = { ...mailConfiguration, imap: { ...imap.config, ca: undefined } };
  await accounts.configure({ id, expectedRevision: revisionNow(), mailConfiguration: strange });
  await save();
  await expect(mail.check(id)).rejects.toThrow("IMAP: The server's certificate");
  for (const [imap, reason] of [
    [{ ...strange.imap, port: 9 }, 'No server answers there'],
    [{ ...strange.imap, port: clear.config.port }, 'Check port and connection security'],
    [{ ...strange.imap, host: 'no.invalid' }, 'There is no server of this name'],
  ] as const) {
    await accounts.configure({ id, expectedRevision: revisionNow(), mailConfiguration: { ...strange, imap } });
    await save();
    await expect(mail.check(id)).rejects.toThrow(reason);
  }
});

test('a wrong password is told to nobody', async () => {
  const { id, mail, revisionNow } = await openMail({ imap: (await startImap()).config });
  await mail.saveCredentials({ id, expectedRevision: revisionNow(), imapPassword: smtpPassword });
  const error = await mail.check(id).catch((reason: unknown) => reason);
  expect(error).toMatchObject({ detail: expect.stringContaining('refused the user name or the password') });
  expect(JSON.stringify(error) + String((error as Error).cause)).not.toContain(smtpPassword);
});

test('a cursor holds for the same search of the same account for half an hour', async () => {
  const messages = [1, 2, 3].map((uid) => ({ uid, raw: `Subject: ${uid}\r\n\r\nHi` }));
  const { search, wait, approve, save } = await openMail({ imap: (await startImap({ messages })).config });
  const cursor = String((await search({ limit: 1 })).nextCursor);
  expect((await search({ limit: 1, cursor })).messages).toMatchObject([{ uid: 2 }]);
  for (const changed of [
    { limit: 2, cursor },
    { limit: 1, unseen: true, cursor },
    { limit: 1, cursor: `a${cursor}` },
  ]) {
    await expect(search(changed)).rejects.toEqual(refusing('Invalid or changed mail cursor. Search again.'));
  }
  wait(30 * 60_000 + 1);
  await expect(search({ limit: 1, cursor })).rejects.toEqual(
    refusing('Mail cursor expired or mailbox changed. Search again.'),
  );
  await save();
  await approve();
  await expect(search({ limit: 1, cursor })).rejects.toEqual(refusing('Invalid or changed mail cursor. Search again.'));
});

test('agents that read at the same time wait for each other', async () => {
  const messages = [1, 2, 3, 4].map((uid) => ({ uid, raw: `Subject: ${uid}\r\n\r\nHi` }));
  const { read } = await openMail({ imap: (await startImap({ messages })).config }, 100_000); // a busy computer is slow
  const found = await Promise.all(messages.map(({ uid }) => read(uid)));
  expect(found.map(({ subject }) => subject)).toEqual(['1', '2', '3', '4']);
});

test('a read ends, with its connection, when the user takes the access back', async () => {
  const imap = await startImap({ messages: [{ uid: 1, raw: 'Subject: Hi\r\n\r\nHi' }] });
  const { accounts, id, revisionNow, read, mail } = await openMail({ imap: imap.config }, 10);
  const silence = imap.silence('UID FETCH');
  const reading = expect(read(1)).rejects.toEqual(GENERAL);
  const { ended } = await silence;
  await expect(mail.folders({ id })).rejects.toEqual(
    refusing('Another mail operation is running for this account. Try again when it finishes.'),
  );
  await accounts.revokeApplication(id, revisionNow());
  await Promise.all([reading, ended]);
  await expect(read(1)).rejects.toEqual(refusing('Review application access for this mail capability.'));
});

test('an account that is signed out while its passwords are saved keeps none', async () => {
  const { accounts, id, mail, revisionNow, secrets } = await openMail({ imap: (await startImap()).config });
  expect(await secrets.get(id)).toContain(imapPassword);
  await mail.disconnect(id, revisionNow());
  expect(await secrets.get(id)).toBeNull();
  expect(accounts.get(id)).toMatchObject({ auth: 'needs-login' });

  const saving = mail.saveCredentials({ id, expectedRevision: revisionNow(), imapPassword });
  const put = secrets.put.bind(secrets);
  secrets.put = async (...secret) => {
    await mail.disconnect(id, revisionNow());
    await put(...secret);
  };
  await expect(saving).rejects.toEqual(refusing('Connection changed. Refresh and retry.'));
  expect(await secrets.get(id)).toBeNull();
});
