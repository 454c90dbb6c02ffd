import { createHash } from 'node:crypto';
import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import { AgentUpdateSchema } from '../../../contracts/agents/agent-changes.js';
import { FakeHost, fakeAgent, refusal } from '../../shared/bridge.fixture.js';
import type { Data, Input } from '../../shared/operations.js';
import type { ResourceCatalog } from '../../shared/resource-catalog.js';

export const agentId = '00000000-0000-4000-8000-0000000000a1';
const id = (n: number) => `00000000-0000-4000-8000-${String(n).padStart(12, '0')}`;
const at = '2026-05-14T08:00:00.000Z';
const digest = (text: string) => createHash('sha256').update(text).digest('hex');

type Plugin = ResourceCatalog['plugins'][number];
const plugin = (n: number, rest: Partial<Plugin> = {}): Plugin => ({
  ...{ id: id(n), source: `npm:package-${n}`, status: 'installed', enabled: true, message: '' },
  ...{ createdAt: at, updatedAt: at, usedBy: [] },
  ...rest,
});

/** Only the latest version of a skill tells its name. */
const skill = (n: number, name: string, method: 'folder' | 'cli'): ResourceCatalog['skills'][number] => {
  const version = { source: 'manual.pdf', createdAt: at, files: 1 };
  return {
    ...{ id: id(n), enabled: true, method, usedBy: [] },
    versions: [
      { ...version, version: digest(`${name} 1`), name: '', description: '' },
      { ...version, version: digest(`${name} 2`), name, description: `What ${name} does.` },
    ],
  };
};

/** One user agent with files of its own, and some of everything that it can be given. */
export class AgentHost extends FakeHost {
  catalog: ResourceCatalog = {
    tools: ['read', 'write', 'edit', 'grep', 'ruruvevev', 'render_ui', 'codemode', 'site_history_overview'],
    plugins: [plugin(1), plugin(2, { status: 'failed' }), plugin(3, { enabled: false })],
    skills: [skill(11, 'Switch manual', 'folder'), skill(12, 'Cable tester', 'cli')],
    connections: [
      {
        ...{ id: id(21), label: 'noc@example.com', connectorId: 'google', accountDescription: 'noc@example.com' },
        ...{ applicationAllowed: true, usedBy: [] },
        capabilities: [
          { id: 'mail.read', label: 'mail.read' },
          { id: 'drive.read', label: 'drive.read' },
        ],
      },
      {
        ...{ id: id(22), label: 'Empty', connectorId: 'custom', accountDescription: '' },
        ...{ applicationAllowed: false, usedBy: [], capabilities: [] },
      },
    ],
  };
  knowledge: Data<'ontology.schema'>['dataCategories'] = [
    {
      ...{ domain: 'site-diagnostics', availableKinds: ['device', 'site'], entityCount: 7 },
      populatedKinds: [
        { kind: 'device', count: 5, sampleNames: [] },
        { kind: 'site', count: 2, sampleNames: [] },
      ],
      ...{ observedEvents: [], standardEventTypes: [] },
    },
    {
      ...{ domain: 'flow', availableKinds: ['a', 'b', 'c', 'd', 'e', 'f'], entityCount: 0, populatedKinds: [] },
      ...{ observedEvents: [], standardEventTypes: [] },
    },
  ];
  files: Record<string, string> = {
    'AGENTS.md': 'Compare uplinks with yesterday.\n'.repeat(40),
    'skills/uplinks/SKILL.md': '---\nname: Uplink reader\ndescription: Reads uplinks.\n---\n\n# Steps\n\n1. Read.',
    'skills/uplinks/scripts/read.py': 'print(1)',
    'skills/broken/SKILL.md': '---\nname: [\n---\nStill readable.',
  };

  constructor(agent: Partial<AgentRecordSchema> = {}) {
    super();
    const { settings } = this;
    settings.modelProfiles = {
      ...settings.modelProfiles,
      high: { provider: 'anthropic', model: 'claude-opus-4-6', thinkingLevel: 'high' },
    };
    this.agents.push(
      fakeAgent({
        ...{ id: agentId, name: 'Uplinks', purpose: 'Watch the uplinks of all access switches.', revision: 4 },
        ...{ defaultTask: 'Report unstable uplinks.', inputs: ['/data/syslog'], codemode: true },
        ...agent,
      }),
    );
    Object.assign(this.answers, {
      'resources.list': ({ offset = 0 }) => {
        const all = Object.entries(this.files).map(([path, text]) => ({
          path,
          bytes: text.length,
          sha256: digest(text),
        }));
        const next = offset + 2 < all.length ? offset + 2 : null;
        return { resources: all.slice(offset, offset + 2), nextOffset: next, complete: next === null };
      },
      'resources.read': ({ path, offset = 0, expectedHash }) => {
        const text = this.files[path];
        if (text === undefined) return refusal('AGENT_NOT_FOUND', 'resources.read');
        if (expectedHash && expectedHash !== digest(text)) return refusal('AGENT_CONFLICT', 'resources.read');
        const next = offset + 800 < text.length ? offset + 800 : null;
        const content = text.slice(offset, offset + 800);
        const end = { nextOffset: next, complete: next === null };
        return { path, sha256: digest(text), totalBytes: text.length, content, ...end };
      },
      'tools.status': () => ({
        ...{ platform: 'linux', basic: ['read', 'write'], application: ['ruruvevev'] },
        bash: { available: false, reason: 'No sandbox.', executable: null, confinement: null },
      }),
      'ontology.schema': () => ({ entityKinds: [], predicates: [], dataCategories: this.knowledge }),
      'global.resources.catalog': () => ({ ...this.catalog, nextOffset: null }),
      'agents.update': (input) => this.update(input),
    } satisfies FakeHost['answers']);
  }

  /** Changes the agent as anybody else could, too. */
  update(input: Input<'agents.update'>) {
    const { expectedRevision, patch } = AgentUpdateSchema.parse(input);
    const agent = this.agents.find((each) => each.id === input.agentId);
    if (!agent) return refusal('AGENT_NOT_FOUND', 'agents.update');
    if (agent.revision !== expectedRevision) return refusal('AGENT_CONFLICT', 'agents.update', 'Agent changed.');
    Object.assign(agent, patch, { revision: agent.revision + 1 });
    this.send('onAgentStateChanged', { workspaceDirectory: null, agentId: agent.id, kind: 'changed' });
    const { id, name, ownership, directory, revision } = agent;
    return { id, name, ownership, directory, revision };
  }

  get updates(): unknown[] {
    return this.requests.flatMap(({ operation, input }) => (operation === 'agents.update' ? [input] : []));
  }
}
