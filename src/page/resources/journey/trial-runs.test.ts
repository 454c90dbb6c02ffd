import { expect, test } from 'vitest';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import { createBridge } from '../../shared/bridge.js';
import { confirmTrial } from './trial-runs.js';

test.each([
  ['prepared', 'waits for you: “Close the issue”'],
  ['succeeded', 'did not read what the task needs'],
])('a refused result says what is missing while a change is %s', async (state, reason) => {
  const host = new FakeHost();
  host.answers['connections.setup.update'] = () => refusal('INVALID_REQUEST', 'connections.setup.update');
  const changes = [{ id: '1', purpose: 'Close the issue', state }] as never;
  host.answers['connections.changes.list'] = () => ({ changes, nextCursor: null });
  const setup = { id: 'a', revision: 1, connectionId: 'c' } as never;
  await expect(confirmTrial(createBridge(host.object), setup, 'run')).rejects.toThrow(reason);
});
