import { AgentRecordSchema, SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import type { AgentStateSchema } from '../../contracts/agents/agent-state.js';
import type { DesktopStatusSchema } from '../../contracts/desktop/desktop.js';
import type { PageEvents } from '../../contracts/desktop/page-bridge.js';
import { type Envelope, type ErrorCode, failure } from '../../contracts/failure.js';
import { providerName, tierPurpose } from '../../contracts/models/provider.js';
import type { providerStatus } from '../../contracts/models/provider-status.js';
import { defaultSettings, type SettingsSchema } from '../../contracts/settings/settings.js';
import { type Bridge, createBridge, type HostObject } from './bridge.js';
import type { Data, Input, OperationId } from './operations.js';

type Answer<Id extends OperationId> = Data<Id> | Envelope<Data<Id>>;
type Answers = { [Id in OperationId]?: (input: Input<Id>) => Answer<Id> | Promise<Answer<Id>> };

export const refusal = (code: ErrorCode, operation: OperationId, detail?: string) =>
  failure(code, operation, [], detail);

/**
 * A host in memory, for tests and previews. It serves what the shell needs; everything else is added by whoever tests
 * it, and what it says can be changed while the page runs:
 *
 *     const host = new FakeHost();
 *     host.answers['provider.status'] = () => refusal('SAVE_FAILED', 'provider.status');
 *     host.send('onSettingsChanged', { ...host.settings, uiLanguage: 'zh-TW' });
 */
export class FakeHost {
  settings: SettingsSchema = { ...defaultSettings, workspaceName: 'North campus' };
  provider: providerStatus = providerStatusOf(this.settings, true);
  agents: AgentRecordSchema[] = [
    fakeAgent({ id: 'dar-idovad', name: 'Ask Ulmira', purpose: 'Help users inspect and manage application features.' }),
    fakeAgent({ id: 'create-agent', name: 'Create agent', purpose: 'Create a new reusable Agent' }),
    fakeAgent({
      id: 'network-query',
      name: 'Network Query',
      purpose: 'Answer network-history questions',
      favorite: true,
    }),
  ];
  states: Record<string, Partial<AgentStateSchema>> = {};
  desktop: DesktopStatusSchema = {
    locked: false,
    passwordSet: false,
    trayAvailable: true,
    notificationSupported: true,
    notificationStatus: 'not-tested',
    retryAfterSeconds: 0,
    idleSeconds: 0,
    visible: true,
  };
  /** Every request so far. */
  readonly requests: { operation: OperationId; input: unknown }[] = [];
  /** Calls that are no operations: `desktopReady`, `pickPaths`, `chooseAgentBundle`. */
  readonly calls: { member: string; args: unknown[] }[] = [];
  readonly #listeners = new Map<string, Set<(event: never) => void>>();

  readonly answers: Answers = {
    'settings.get': () => this.settings,
    'settings.update': (patch) => {
      this.settings = { ...this.settings, ...(patch as Partial<SettingsSchema>) };
      this.send('onSettingsChanged', this.settings);
      return this.settings;
    },
    'provider.status': () => this.provider,
    'desktop.status': () => this.desktop,
    'desktop.security': () => this.desktop,
    'agents.list': ({ offset = 0 }) => {
      const agents = this.agents.slice(offset, offset + 5);
      const next = offset + agents.length;
      const more = next < this.agents.length;
      return { agents, nextOffset: more ? next : null, complete: !more };
    },
    'agents.inspect': ({ agentId, expectedRevision, offset = 0 }) => {
      const agent = this.agents.find(({ id }) => id === agentId);
      if (!agent) return refusal('AGENT_NOT_FOUND', 'agents.inspect');
      if (expectedRevision && agent.revision !== expectedRevision) return refusal('AGENT_CONFLICT', 'agents.inspect');
      const json = JSON.stringify(agent);
      const content = json.slice(offset, offset + 800);
      const next = offset + content.length;
      const more = next < json.length;
      return { agentId, revision: agent.revision, content, nextOffset: more ? next : null, complete: !more };
    },
    'agents.state': ({ agentId }) => ({ ...idle, agentId, ...this.states[agentId] }),
  };

  /** What the host puts into the window. */
  readonly object: HostObject = {
    invoke: async ({ operation, input }) => {
      this.requests.push({ operation, input });
      const answer = this.answers[operation] as ((input: unknown) => unknown) | undefined;
      if (!answer) return refusal('RUNTIME_UNAVAILABLE', operation);
      const data = await answer(input);
      return isEnvelope(data) ? data : { ok: true, data: structuredClone(data) };
    },
    pickPaths: async (...args) => this.#called('pickPaths', args, []),
    chooseAgentBundle: async (...args) => this.#called('chooseAgentBundle', args, null),
    desktopReady: async () => this.#called('desktopReady', [], undefined),
    onExecutionEvent: (listener) => this.#listen('onExecutionEvent', listener),
    onAgentStateChanged: (listener) => this.#listen('onAgentStateChanged', listener),
    onSettingsChanged: (listener) => this.#listen('onSettingsChanged', listener),
    onDesktopNavigate: (listener) => this.#listen('onDesktopNavigate', listener),
  };

  /** For views and stores that are tested without a browser. */
  readonly api: Bridge = createBridge(this.object);

  /** Tells the page what happened. */
  send<Name extends keyof PageEvents>(name: Name, event: PageEvents[Name]): void {
    for (const listener of [...(this.#listeners.get(name) ?? [])]) listener(structuredClone(event) as never);
  }

  count(operation: OperationId): number {
    return this.requests.filter((request) => request.operation === operation).length;
  }

  #listen(name: string, listener: (event: never) => void): () => void {
    const own = this.#listeners.get(name) ?? new Set();
    this.#listeners.set(name, own.add(listener));
    return () => void own.delete(listener);
  }

  #called<Result>(member: string, args: unknown[], result: Result): Result {
    this.calls.push({ member, args });
    return result;
  }
}

const isEnvelope = (value: unknown): value is Envelope => typeof value === 'object' && value !== null && 'ok' in value;

const idle: AgentStateSchema = {
  agentId: '',
  revision: 1,
  sessionId: null,
  activeExecutionId: null,
  preparing: false,
  deleting: false,
  ready: true,
  canActivate: true,
  tier: 'medium',
  blockers: [],
  modelKnown: true,
  enabledConnectors: [],
  allowedConnectionIds: [],
  resourceIssues: [],
  inputWarnings: [],
  connectionWarnings: [],
};

/** A whole record from what a test cares about. */
export function fakeAgent(agent: Partial<AgentRecordSchema> & { id: string; name: string }): AgentRecordSchema {
  const system: readonly string[] = SYSTEM_AGENT_IDS;
  return AgentRecordSchema.parse({
    ownership: system.includes(agent.id) ? 'system' : 'user',
    directory: `/workspace/agents/${agent.id}`,
    revision: 1,
    createdAt: '2026-05-14T08:00:00.000Z',
    updatedAt: '2026-05-14T08:00:00.000Z',
    ...agent,
  });
}

/** The status of the settings' own profiles, all of them with a key or without. */
export function providerStatusOf({ modelProfiles, defaultTier }: SettingsSchema, present: boolean): providerStatus {
  const tiers = (['high', 'medium', 'low'] as const).map((tier) => ({
    tier,
    purpose: tierPurpose[tier],
    profile: modelProfiles[tier],
    providerName: providerName(modelProfiles[tier].provider),
    credentialPresent: present,
    modelKnown: true,
    ready: present,
    isDefault: tier === defaultTier,
  }));
  return {
    credentials: [
      { provider: 'openrouter', name: 'OpenRouter', source: 'environment', reference: 'OPENROUTER_API_KEY', present },
      {
        provider: 'openai-codex',
        name: 'Codex subscription',
        source: 'oauth',
        reference: 'Codex login',
        present: false,
      },
    ],
    tiers,
    defaultTier,
    ready: present,
    kivo: { reference: 'IBAHUNBT_MXG_JNT', present: false },
    runtime: { package: '@ulmira/pi-runtime', version: '1.4.0', process: 'separate' },
    lastExecution: null,
  };
}
