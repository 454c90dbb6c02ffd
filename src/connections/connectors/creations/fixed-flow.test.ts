import { expect, test } from 'vitest';
import { ConnectorDefinitionSchema } from '../../../contracts/connections/drafts.js';
import { sha256 } from '../../../kernel/json.js';
import { accountId, openAccounts } from '../../accounts/accounts.fixture.js';
import { definitionHash } from '../../accounts/connector-registry.js';
import { DocumentationLibrary } from '../documentation.js';
import { echo } from '../echo-connector.fixture.js';
import { fixedPhase, fixedSnapshot } from './fixed-flow.js';

const time = new Date(0).toISOString();
const target = { kind: 'creation', id: accountId(3) } as const;
const custom = { transport: 'cli', executable: '/bin/echo', authentication: 'none' } as const;
const text = { title: 'Manual', origin: 'cli-help:echo', format: 'text' } as const;
const source = (id: string, words: string) => ({
  ...{ id, target, ...text },
  versions: [{ ...text, revision: 2, hash: sha256(words), text: words, importedAt: 5, outline: 'Help' }],
});
const entry = (id: string, topic: string, cited: string) => ({
  target,
  revision: 1,
  entry: {
    ...{ id, title: id, level: 'overview', topic, content: 'Says it.' },
    citations: [{ sourceId: accountId(7), revision: 2, hash: sha256(cited), start: 0, end: 4 }],
  },
});
const passed = accountId(8);
const hash = definitionHash(ConnectorDefinitionSchema.parse(echo));
/** What the user has reviewed: spelled out, since stored reviews must keep their meaning. */
const reviewed = sha256(
  `{"custom":{"transport":"cli","executable":"/bin/echo","authentication":"none"},"draft":"${hash}","sources":[` +
    `{"id":"${accountId(7)}","target":{"kind":"creation","id":"${target.id}"},"title":"Manual","origin":"cli-help:echo","format":"text","revision":2,"hash":"${sha256('Echo says.')}","length":10,"outline":"Help","versions":[{"revision":2,"hash":"${sha256('Echo says.')}","importedAt":5}],"pendingOffset":null}` +
    `],"entries":[{"target":{"kind":"creation","id":"${target.id}"},"id":"use","title":"use","level":"overview","topic":"usage","revision":1,"stale":false}]}`,
);

const stored = {
  version: 1,
  connections: [
    {
      ...{ id: accountId(1), connectorId: 'echo', label: 'Echo', revision: 3, enabled: true, auth: 'authorized' },
      ...{ authorizationGeneration: 1, sessionIdentity: hash, grantedScopes: ['connector.session'], evidence: [] },
      ...{ checkedConnectorVersion: null, updatedAt: time },
      applicationGrant: {
        ...{ id: accountId(4), scope: 'all-agents-and-profiles', approvedAt: time, authorizationGeneration: 1 },
        capabilities: ['connector.read'],
      },
    },
  ],
  drafts: [{ definition: echo, revision: 2, hash, active: true, updatedAt: time }],
  creations: [
    {
      ...{ id: target.id, flow: 'fixed', needs: {}, custom, revision: 1, state: 'active', connectorId: 'echo' },
      ...{ connectionId: accountId(1), setupId: null, mappings: [], createdAt: time, updatedAt: time },
    },
  ],
  documentation: {
    sources: [source(accountId(7), 'Echo says.'), { ...source(accountId(6), 'x'), origin: 'verified-example:1' }],
    entries: [entry('use', 'usage', 'Echo says.'), entry(`example-${passed}`, 'tested-examples', 'Echo says.')],
  },
  cases: [
    {
      ...{ id: passed, creationId: target.id, revision: 1, title: 'Hello', operation: 'say', parameters: {} },
      ...{ expected: 'Hello', outcome: 'passed', hash },
    },
  ],
  fixed: [
    {
      ...{ creationId: target.id, revision: 1, reviewed, saved: reviewed },
      basic: { hash, checkedAt: time, operation: 'say', authorizationGeneration: 1, connectionId: accountId(1) },
    },
  ],
};

const phaseOf = async (changes: object) => {
  const { store, accounts } = await openAccounts({ stored: { ...stored, ...changes } });
  const [creation] = store.state.creations;
  if (!creation) throw new Error('There is no request.');
  return fixedPhase(fixedSnapshot({ connectionStore: store, connections: accounts }, creation)).phase;
};

test('a reviewed connection holds as long as it is what the user has reviewed', async () => {
  const [state] = stored.fixed;
  const [creation] = stored.creations;
  expect(await phaseOf({})).toBe('complete');
  expect(await phaseOf({ fixed: [{ ...state, basic: { ...state?.basic, connectionId: undefined } }] })).toBe('verify');
  expect(await phaseOf({ connections: stored.connections.map((account) => ({ ...account, enabled: false })) })).toBe(
    'verify',
  );
  expect(await phaseOf({ creations: [{ ...creation, connectionId: null }] })).toBe('connect');
  const stale = { ...stored.documentation, entries: [entry('use', 'usage', 'Echo said.')] };
  expect(await phaseOf({ documentation: stale })).toBe('review');
  expect(await phaseOf({ creations: [{ ...creation, connectorId: null }] })).toBe('discover');
});

test('a connector has what was collected while it was being made, and only examples that have worked with it', async () => {
  const { store } = await openAccounts({ stored });
  const library = new DocumentationLibrary(store);
  const connector = { kind: 'connector', id: 'echo' } as const;
  expect(library.sources(connector)).toHaveLength(2);
  const idsOf = (library: DocumentationLibrary) => library.entries(connector).map(({ id }) => id);
  expect(idsOf(library)).toEqual(['use', `example-${passed}`]);
  expect(library.entries(connector, { topic: 'usage', level: 'reference' })).toEqual([]);
  const untried = await openAccounts({ stored: { ...stored, cases: [] } });
  expect(idsOf(new DocumentationLibrary(untried.store))).toEqual(['use']);
  expect(() => library.sources({ kind: 'creation', id: accountId(9) })).toThrow('not-found');
});
