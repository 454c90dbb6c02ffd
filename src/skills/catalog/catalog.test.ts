import { expect, test } from 'vitest';
import { noConnections } from '../../connections/connections.fixture.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { LibrarySkillSchema } from '../../contracts/skills/skills.js';
import { SHORT_PROPOSAL_BYTES, skillView } from '../library/skill-view.js';
import { catalogEntries, type GlobalResources } from './catalog-entries.js';
import { catalogPage } from './catalog-page.js';

const skill = (id: string, source = ''): LibrarySkillSchema => ({
  id,
  enabled: true,
  versions: [{ version: 'v', name: id, description: '', source, createdAt: '', files: 1 }],
});
const agent = (index: number) =>
  ({
    name: `${index}`.padEnd(50, 'x'),
    resourceSelection: { plugins: [], tools: [], skills: [{ id: 'a', version: 'old' }], connections: [] },
  }) as unknown as AgentRecordSchema;

const catalog = (resources: Partial<GlobalResources>, offset = 0) =>
  catalogPage(
    catalogEntries({ agents: [], plugins: [], skills: [], connections: noConnections, ...resources }),
    offset,
  );

test('pages hold whole entries, and what fits on none is refused by its own page only', () => {
  expect(catalog({})).toMatchObject({
    tools: { length: 14 },
    plugins: [],
    skills: [],
    connections: [],
    nextOffset: null,
  });
  const skills = [skill('a', 'x'.repeat(4_000)), skill('b', 'x'.repeat(4_000)), skill('c', 'x'.repeat(8_000))];
  expect(catalog({ skills })).toMatchObject({ skills: [{ id: 'a' }], nextOffset: 1 });
  expect(catalog({ skills }, 1)).toMatchObject({ skills: [{ id: 'b' }], nextOffset: 2 });
  expect(() => catalog({ skills }, 2)).toThrow('Resource metadata exceeds the catalog page limit.');
  expect(catalog({ skills }, 3)).toMatchObject({ skills: [], nextOffset: null });
});

test('names the agents that use a resource, and counts those beyond twenty', () => {
  const agents = Array.from({ length: 25 }, (_, index) => agent(index));
  const [used, unused] = catalog({ agents, skills: [skill('a'), skill('b')] }).skills;
  expect(used?.usedBy).toEqual([...agents.slice(0, 20).map(({ name }) => name.slice(0, 40)), '+ 5 other Agents']);
  expect(unused?.usedBy).toEqual([]);
});

test('a skill with many versions that has failed its test fits on a page, in Chinese too', () => {
  const version = { version: 'a'.repeat(64), name: 'printer', createdAt: '2030-01-07T08:00:00.000Z', files: 120 };
  const latest = { ...version, description: '印'.repeat(280), source: `/home/me/${'x'.repeat(100)}` };
  const view = skillView(
    {
      id: '1b4e28ba-2fa1-41d2-883f-0016d3cca427',
      enabled: true,
      versions: Array.from({ length: 20 }, () => latest),
      lastTest: {
        status: 'failed',
        profile: 'low',
        summary: '表'.repeat(500),
        repairProposal: '修'.repeat(12_000),
        testedAt: version.createdAt,
      },
    },
    SHORT_PROPOSAL_BYTES,
  );
  const skills = [{ id: view.id, version: version.version }];
  const agents = Array.from({ length: 25 }, () => ({
    ...agent(0),
    name: '園藝助理',
    resourceSelection: { plugins: [], tools: [], connections: [], skills },
  }));
  expect(catalog({ agents, skills: [view] }).skills[0]?.usedBy).toHaveLength(21);
});

const mail = { email: 'me@x.org', imap: { host: 'imap.x.org', port: 993 } };
const server = { host: 'db', port: 5432, database: 'shop', username: 'me' };

test.each([
  [{ mailConfiguration: mail }, 'me@x.org · IMAP imap.x.org:993'],
  [{ databaseConfiguration: { engine: 'sqlite', path: '/a.db' } }, 'SQLite · /a.db'],
  [{ databaseConfiguration: { engine: 'mssql', ...server } }, 'SQL Server · db:5432 / shop · me'],
  [{ accountEmail: 'me@x.org' }, 'me@x.org'],
  [{}, 'wiki'],
] as const)('describes the account %j', (account, accountDescription) => {
  const row = {
    id: 'c',
    connectorId: 'wiki',
    label: 'Mine',
    auth: 'authorized',
    enabled: true,
    revision: 1,
    ...account,
  } as const;
  const connections = {
    ...noConnections,
    list: () => [row],
    connectors: () => [{ id: 'wiki', label: 'Wiki', capabilities: [{ id: 'wiki.read' }, { id: 'wiki.write' }] }],
    applicationBindings: () => [{ connectionId: 'c', capabilities: ['wiki.read'] }],
  };
  expect(catalog({ connections }).connections).toEqual([
    {
      id: 'c',
      label: 'accountEmail' in account ? 'me@x.org' : 'Mine',
      connectorId: 'wiki',
      accountDescription,
      applicationAllowed: true,
      capabilities: [
        { id: 'wiki.read', label: 'wiki.read', allowed: true },
        { id: 'wiki.write', label: 'wiki.write' },
      ],
      usedBy: [],
    },
  ]);
});
