import { expect, test, vi } from 'vitest';
import { startApplication } from '../kit/application.js';
import { openTracker } from './tracker.js';

const CALLS = 5;
const capabilities = ['connector.read', 'connector.write'];

test('a change is made at most once, whenever the application is killed', async () => {
  const application = await startApplication();
  const tracker = await openTracker(application.directory);
  const { definition } = tracker;
  const { revision, hash } = await application.ask('connectors.save', { definition, expectedRevision: 0 });
  const activation = {
    id: definition.id,
    expectedRevision: Number(revision),
    hash: String(hash),
    confirm: true,
  } as const;
  await application.ask('connectors.activate', activation);
  const request = { connectorId: definition.id, agentId: 'dar-idovad', capabilities };
  const { connection } = await application.ask('connections.connect', request);
  const { id: connectionId, revision: expectedRevision } = connection;
  await application.ask('connections.access.approve', {
    id: connectionId,
    expectedRevision,
    capabilities,
    confirm: true,
  });

  for (let round = 0; round < CALLS; round++) {
    const id = crypto.randomUUID();
    const change = { id, connectionId, operation: 'add', purpose: 'As asked', parameters: { title: id } };
    const before = (await tracker.calls()).length;
    await application.ask('connections.changes.prepare', change);
    const execution = { id, expectedRevision: 1, confirm: true } as const;
    const asked = application.invoke('connections.changes.execute', execution);
    // A change takes five calls: who is there, the write, who is there, the look at it, who is there.
    const begun = async () => expect((await tracker.calls()).length).toBeGreaterThan(before + round);
    await vi.waitFor(begun, { interval: 2, timeout: 20_000 });
    await application.kill();
    await asked;
    await application.start();

    const { state } = await application.ask('connections.changes.inspect', { id });
    const made = (await tracker.titles()).filter((title) => title === id).length;
    const again = await application.ask('connections.changes.execute', execution);
    expect(again.state).toBe(state === 'prepared' ? 'succeeded' : state);
    const isMade = state === 'prepared' ? 1 : made;
    expect((await tracker.titles()).filter((title) => title === id)).toHaveLength(isMade);
  }
});
