import { expect, test } from 'vitest';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import { readCreations } from './read-creations.js';

test('a request whose connector is gone hides none of the others; any other failure is one', async () => {
  const host = new FakeHost();
  const creations = ['lost', 'sound'].map((id) => ({ id }));
  let code: 'CONNECTOR_UNAVAILABLE' | 'CONNECTION_STORAGE_FAILED' = 'CONNECTOR_UNAVAILABLE';
  host.answers['connections.creation.list'] = () => ({ creations, nextCursor: null }) as never;
  host.answers['connections.creation.inspect'] = ({ id }) =>
    id === 'lost'
      ? refusal(code, 'connections.creation.inspect')
      : ({ creation: { id }, phase: 'connect', gaps: [], nextAction: '' } as never);
  const seen = (await readCreations(host.api)).map(({ creation, phase }) => [creation.id, phase]);
  expect(seen).toEqual([
    ['lost', 'discover'],
    ['sound', 'connect'],
  ]);
  code = 'CONNECTION_STORAGE_FAILED';
  await expect(readCreations(host.api)).rejects.toThrow();
});
