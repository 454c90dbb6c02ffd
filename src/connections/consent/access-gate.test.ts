import { expect, test } from 'vitest';
import type { ConnectionReadResultSchema } from '../../contracts/connections/reads.js';
import { accountId, signedIn } from '../accounts/accounts.fixture.js';
import { ConnectionReadError, ConnectorContractError } from '../errors.js';
import { ConnectedDataAccess } from './access-gate.js';
import { AuthorizedConnectionReads, type ReadResults } from './authorized-reads.js';
import { openConsent } from './consent.fixture.js';

const id = accountId(1);
const reading = [{ connectionId: id, capabilities: ['mail.read'] }];
const fresh = { freshAccess: true };

async function openGate() {
  const lab = await openConsent();
  await signedIn(lab);
  const revoke = () => lab.accounts.revokeApplication(id, lab.accounts.get(id).revision);
  return { ...lab, gate: new ConnectedDataAccess(lab.disclosure), revoke };
}

test('a result is withheld when the approval ends during the call, or covers less than came of it', async () => {
  const { gate, begin, revoke } = await openGate();
  const context = await begin(reading);
  expect(
    await gate.read(
      context,
      async () => reading,
      async () => 'mail',
      fresh,
    ),
  ).toBe('mail');
  expect(context.connectionSources).toEqual(reading);

  const found: typeof reading = [];
  const withMore = async () => void found.push({ connectionId: id, capabilities: ['mail.send'] });
  await expect(gate.read(context, async () => [...found], withMore, fresh)).rejects.toThrow('agents.handoff');
  await expect(gate.read(context, async () => reading, revoke, fresh)).rejects.toThrow('Use connections.connect');
  await expect(gate.read(undefined, async () => reading, revoke, fresh)).rejects.toThrow('Use connections.connect');
});

test('without fresh access nothing is refused, and everything is noted', async () => {
  const { gate, begin, revoke } = await openGate();
  const context = await begin([]);
  await revoke();
  expect(
    await gate.read(
      context,
      async () => reading,
      async () => 'text',
      { freshAccess: false },
    ),
  ).toBe('text');
  expect(context.connectionSources).toEqual(reading);
});

test('what comes while the call is answered counts as seen, and so does what another call has noted', async () => {
  const { gate, begin } = await openGate();
  const context = await begin([]);
  const found: typeof reading = [];
  const other = { connectionId: accountId(2), capabilities: ['gmail.read'] };
  const answer = async () => {
    found.push(...reading);
    context.connectionSources = [other];
  };
  await gate.read(context, async () => [...found], answer, { freshAccess: false });
  expect(context.connectionSources).toEqual(expect.arrayContaining([...reading, other]));
});

/** Reads that answer with their owner, and do something first. */
async function openReads(during: () => unknown = () => {}) {
  const lab = await openGate();
  const { accounts } = lab;
  await accounts.create({ id: accountId(2), connectorId: 'google-workspace', label: 'Private' });
  await accounts.authorization(accountId(2), 1, ['gmail.read']);
  await accounts.approveApplication(accountId(2), 2, ['gmail.read']);
  const cleared: string[] = [];
  const page = async (owner: string) => {
    await during();
    return { action: 'gmail.search', content: owner } as ConnectionReadResultSchema;
  };
  const results: ReadResults = {
    read: (_request, _signal, owner) => page(owner),
    result: (_request, owner) => page(owner),
    clearOwner: (owner) => void cleared.push(owner),
  };
  const context = await lab.begin([{ connectionId: accountId(2), capabilities: ['gmail.read'] }]);
  const revokeReads = () => accounts.revokeApplication(accountId(2), accounts.get(accountId(2)).revision);
  return { ...lab, cleared, context, revokeReads, reads: new AuthorizedConnectionReads(results, lab.disclosure) };
}
const search = { id: accountId(2), action: 'gmail.search' };
const next = { id: accountId(2), cursor: 'x:1' };

test('what a run reads is its own, and ends with the approval', async () => {
  const { reads, context, cleared, revokeReads } = await openReads();
  const { content: owner } = await reads.read(context, 'run-1', search);
  expect(context.connectionSources).toEqual([{ connectionId: accountId(2), capabilities: ['gmail.read'] }]);
  expect((await reads.result(context, 'run-1', next)).content).toBe(owner);
  expect((await reads.result(context, 'run-2', next)).content).not.toBe(owner);

  await expect(reads.read(context, 'run-1', { ...search, id })).rejects.toThrow('forbidden');
  expect(cleared).toEqual([]);
  await revokeReads();
  await expect(reads.result(context, 'run-1', next)).rejects.toThrow('forbidden');
  expect(cleared).toEqual([owner]);
});

test('a read that is stopped or revoked in the middle gives nothing', async () => {
  const stop = new AbortController();
  const stopped = await openReads(() => stop.abort());
  await expect(stopped.reads.read(stopped.context, 'run', search, stop.signal)).rejects.toThrow('cancelled');
  expect(stopped.cleared).toHaveLength(1);
  let revoke: () => unknown = () => {};
  const revoked = await openReads(() => revoke());
  revoke = revoked.revokeReads;
  await expect(revoked.reads.read(revoked.context, 'run', search)).rejects.toThrow('forbidden');
  expect(revoked.context.connectionSources).toBeUndefined();
});

test('a failure that says nothing of the approval keeps what was read', async () => {
  const failures = [new ConnectionReadError('too-large'), new ConnectorContractError(['response.id:string'])];
  const { reads, context, cleared } = await openReads(() => {
    throw failures.shift();
  });
  await expect(reads.read(context, 'run', search)).rejects.toThrow('too-large');
  await expect(reads.read(context, 'run', search)).rejects.toMatchObject({
    fields: ['response.id:string'],
    detail: expect.stringContaining('do not guess values'),
  });
  expect(cleared).toEqual([]);
});
