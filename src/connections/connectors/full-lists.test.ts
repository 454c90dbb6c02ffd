import { expect, test } from 'vitest';
import { accountId as id } from '../accounts/accounts.fixture.js';
import type { ConnectionState } from '../accounts/connection-store.js';
import { withRoomForChange, withRoomForDraft, withRoomForGuide, withRoomForRequest } from './full-lists.js';

type Section = 'changes' | 'creations' | 'setups' | 'drafts';
const make = {
  changes: withRoomForChange,
  creations: withRoomForRequest,
  setups: withRoomForGuide,
  drafts: withRoomForDraft,
};

const busy = {
  changes: { state: 'running', connectionId: id(500), connectionRevision: 1, definitionHash: 'now' },
  creations: { state: 'active', connectorId: 'notes', connectionId: null, setupId: null },
  setups: { state: 'active' },
  drafts: { definition: { id: 'notes' }, hash: 'now' },
};

/** A full list of what nobody can do without, but for the records given. */
function full(section: Section, given: readonly object[], more: object = {}): ConnectionState {
  const size = section === 'drafts' ? 20 : 100;
  const list = Array.from({ length: size }, (_, index) => ({ ...busy[section], id: id(index), ...given[index] }));
  const empty = { changes: [], creations: [], setups: [], drafts: [busy.drafts], removedConnectionIds: [] };
  const documentation = { sources: [], entries: [] };
  const connections = [{ id: id(500), connectorId: 'notes', revision: 1 }];
  return { ...empty, documentation, connections, ...more, [section]: list } as unknown as ConnectionState;
}

const [sent, waiting, stale] = [
  { state: 'succeeded' },
  { state: 'prepared' },
  { state: 'prepared', definitionHash: 'old' },
];
const [cancelled, complete] = [{ state: 'cancelled' }, { state: 'complete' }];
const guided = { setupId: id(900) };
const guide = { setups: [{ id: id(900), state: 'complete' }] };
const text = { documentation: { sources: [{ target: { kind: 'creation', id: id(0) } }], entries: [] } };

test.each<[Section, string, object[], object, number | undefined]>([
  ['changes', 'that can never run', [waiting, sent, stale], {}, 2],
  ['changes', 'that has ended', [waiting, {}, sent], {}, 2],
  ['changes', 'that waits', [{}, waiting, waiting], {}, 1],
  ['changes', 'under way', [], {}, undefined],
  ['creations', 'that was cancelled', [guided, {}, cancelled, cancelled], guide, 2],
  ['creations', 'that has led to a result', [{ connectorId: null }, guided], guide, 1],
  ['creations', 'that nothing has come of', [{}, { connectorId: null }], {}, 1],
  ['creations', 'with texts of the user', [cancelled], text, undefined],
  ['setups', 'that was cancelled', [complete, cancelled], {}, 1],
  ['setups', 'that is finished', [{}, complete, complete], {}, 1],
  ['setups', 'that is open', [], {}, undefined],
  ['drafts', 'that was put away', [{}, { archived: true }], {}, 1],
  ['drafts', 'that is used', [], {}, undefined],
])('of all %s, the first one %s', (section, _, given, more, gone) => {
  const state = full(section, given, more);
  if (gone === undefined) return expect(() => make[section](state)).toThrow('limit');
  const left = make[section](state)[section];
  expect(left).toEqual(state[section].filter((_, index) => index !== gone));
});

test('what hangs together goes together, and a change that was sent stays known', () => {
  expect(withRoomForChange(full('changes', [sent])).removedConnectionIds).toEqual([id(0)]);
  expect(withRoomForChange(full('changes', [stale])).removedConnectionIds).toEqual([]);
  expect(withRoomForRequest(full('creations', [guided], guide)).setups).toEqual([]);
  const request = { creations: [{ ...busy.creations, id: id(900), setupId: id(0) }] };
  expect(withRoomForGuide(full('setups', [complete], request)).creations).toEqual([]);
  expect(withRoomForGuide(full('setups', [cancelled], request)).creations).toMatchObject([{ setupId: null }]);
});
