import type { AgentStateEvent } from '../contracts/agents/agent-state-event.js';
import type { OperationId } from '../contracts/catalogue.js';

/** What is asked of the services of the agents; without them there are no agents to tell of. */
export interface AgentEventSources {
  readonly publishAgentState?: (event: AgentStateEvent) => void;
  readonly agents?: { list(): Promise<readonly { readonly id: string }[]> };
  readonly sessions?: {
    current(agentId: string): Promise<string | null>;
    /** Lets the agent's next turn start a new conversation. */
    invalidate(agentId: string): Promise<void>;
  };
}

const kinds: { readonly [Id in OperationId]?: AgentStateEvent['kind'] } = {
  'agents.delete': 'deleted',
  'agents.newSession': 'session',
  'sessions.select': 'session',
  'execution.start': 'session',
  'agents.connections.approve': 'session',
  'agents.connections.revoke': 'session',
  'agents.create': 'changed',
  'agents.update': 'changed',
  'agents.import': 'changed',
  'agents.archive': 'changed',
  'resources.write': 'changed',
  'resources.remove': 'changed',
  'resources.commit': 'changed',
  'agents.improvements.apply': 'changed',
  'agents.improvements.rollback': 'changed',
  'agents.improvements.restore': 'changed',
  'agents.improvements.evolve': 'changed',
};

const regroups: ReadonlySet<OperationId> = new Set<OperationId>(['agents.groups.save', 'agents.organize']);
const replacesAgent: ReadonlySet<OperationId> = new Set<OperationId>([
  'agents.improvements.apply',
  'agents.improvements.rollback',
  'agents.improvements.restore',
]);

export interface Success {
  readonly operation: OperationId;
  readonly input: unknown;
  readonly data: unknown;
  /** The folder in force when the request came, which the operation may have changed. */
  readonly workspaceDirectory: string | null;
}

/** What follows a success. The work is done by then, so nothing that fails here changes the reply. */
export async function followSuccess(
  { publishAgentState: publish, agents, sessions }: AgentEventSources,
  { operation, input, data, workspaceDirectory }: Success,
): Promise<void> {
  if (publish && agents && regroups.has(operation)) {
    await attempt(`${operation} is done, but the windows were not told`, async () => {
      const [first] = await agents.list();
      if (first) publish({ workspaceDirectory, agentId: first.id, kind: 'changed' }); // any event reloads the whole list
    });
  }

  const changed =
    replacesAgent.has(operation) || (operation === 'agents.improvements.evolve' && field(data, 'applied'));
  const changedId = text(data, 'agentId') ?? text(input, 'agentId');
  if (sessions && changed && changedId !== undefined) {
    await attempt(`${operation} is done, but the agent's conversation goes on with the agent as it was`, () =>
      sessions.invalidate(changedId),
    );
  }

  const kind = kinds[operation];
  const agentId =
    text(input, 'agentId') ?? text(data, 'agentId') ?? text(field(data, 'target'), 'id') ?? text(data, 'id');
  if (publish && kind && agentId !== undefined) {
    await attempt(`${operation} is done, but the windows were not told`, async () => {
      const started = operation === 'execution.start';
      const sessionId = started ? await sessions?.current(agentId) : text(data, 'sessionId');
      publish({ workspaceDirectory, agentId, kind, ...(sessionId && { sessionId }) });
    });
  }
}

async function attempt(failed: string, work: () => Promise<void>): Promise<void> {
  try {
    await work();
  } catch (error) {
    console.error(`${failed}:`, error);
  }
}

const field = (value: unknown, name: string): unknown =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>)[name] : undefined;

function text(value: unknown, name: string): string | undefined {
  const found = field(value, name);
  return typeof found === 'string' ? found : undefined;
}
