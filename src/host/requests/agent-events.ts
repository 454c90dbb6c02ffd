import type { AgentStateEvent } from '../../contracts/agents/agent-state-event.js';
import type { OperationId } from '../../contracts/catalogue.js';
import type { Operation } from '../../contracts/operation.js';

export interface AgentEventSources {
  readonly publishAgentState: (event: AgentStateEvent) => void;
  readonly agents: { list(): Promise<readonly { readonly id: string }[]> };
  readonly sessions: {
    current(agentId: string): Promise<string | null>;
    /** Lets the agent's next turn start a new conversation. */
    invalidate(agentId: string): Promise<void>;
  };
}

export interface Success {
  readonly operation: OperationId;
  readonly contract: Operation;
  readonly input: unknown;
  readonly data: unknown;
  /** The folder in force when the request came, which the operation may have changed. */
  readonly workspaceDirectory: string | null;
}

/** What follows a success. The work is done by then, so nothing that fails here changes the reply. */
export async function followSuccess(
  { publishAgentState: publish, agents, sessions }: AgentEventSources,
  { operation, contract, input, data, workspaceDirectory }: Success,
): Promise<void> {
  const changedId = text(data, 'agentId') ?? text(input, 'agentId');
  if (contract.replacesAgent && field(data, 'applied') !== null && changedId !== undefined) {
    await attempt(`${operation} is done, but the agent's conversation goes on with the agent as it was`, () =>
      sessions.invalidate(changedId),
    );
  }

  const { tells: kind } = contract;
  if (!kind) return;
  await attempt(`${operation} is done, but the windows were not told`, async () => {
    const named =
      text(input, 'agentId') ?? text(data, 'agentId') ?? text(field(data, 'target'), 'id') ?? text(data, 'id');
    const agentId = named ?? (await agents.list())[0]?.id; // any event reloads the whole list
    if (agentId === undefined) return;
    const started = operation === 'execution.start';
    const sessionId = started ? await sessions.current(agentId) : text(data, 'sessionId');
    publish({ workspaceDirectory, agentId, kind, ...(sessionId && { sessionId }) });
  });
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
