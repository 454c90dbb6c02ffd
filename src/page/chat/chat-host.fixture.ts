import type { AgentStateSchema } from '../../contracts/agents/agent-state.js';
import type { TranscriptPieceSchema } from '../../contracts/agents/sessions.js';
import type { ExecutionEvent } from '../../contracts/executions/execution-event.js';
import type { ExecutionOutcomeSchema } from '../../contracts/executions/execution-outcome.js';
import type { ResultItemSchema } from '../../contracts/executions/results.js';
import { FakeHost, refusal } from '../shared/bridge.fixture.js';
import type { ChatTarget } from '../shared/chat-target.js';

type Piece = Partial<TranscriptPieceSchema> & { id: string };

/** A host that runs what it is told to and keeps one conversation for each agent, as the test writes it. */
export class ChatHost extends FakeHost {
  readonly sessions = new Map<string, { id: string | null; pieces: Piece[]; revision: number }>();
  /** Whether their conversations hold data of accounts. */
  hasSeenAccounts: true | undefined;
  readonly outcomes = new Map<string, ExecutionOutcomeSchema>();
  /** By execution. */
  readonly results = new Map<string, ResultItemSchema[]>();

  constructor() {
    super();
    const { 'agents.state': readState } = this.answers;
    Object.assign(this.answers, {
      'agents.state': async (input) => {
        const state = (await readState?.(input)) as AgentStateSchema;
        return { ...state, sessionId: this.session(input.agentId).id };
      },
      'agents.session': ({ agentId }) => ({ agentId, sessionId: this.session(agentId).id }),
      'agents.newSession': ({ agentId }) => this.select(agentId, `new-${this.requests.length}`),
      'sessions.select': ({ agentId, sessionId }) => this.select(agentId, sessionId),
      'sessions.read': ({ agentId, offset = 0, expectedRevision }) => {
        const { id, pieces, revision } = this.session(agentId);
        if (expectedRevision && expectedRevision !== `r${revision}`) {
          return refusal('AGENT_CONFLICT', 'sessions.read', 'Conversation content changed while loading.');
        }
        const messages = pieces.slice(offset, offset + 1).map((piece) => ({ ...blank, ...piece }));
        const nextOffset = offset + 1 < pieces.length ? offset + 1 : null;
        const { hasSeenAccounts } = this;
        return { sessionId: id, revision: `r${revision}`, hasSeenAccounts, messages, nextOffset, incomplete: false };
      },
      'sessions.results': ({ executionId, offset = 0 }) => {
        const items = this.results.get(executionId) ?? [];
        return { items: items.slice(offset, offset + 1), nextOffset: offset + 1 < items.length ? offset + 1 : null };
      },
      'execution.start': ({ target, expectedSessionId }) => {
        const session = this.session(target.id);
        if (expectedSessionId !== session.id) {
          return refusal('AGENT_CONFLICT', 'execution.start', 'Conversation changed; reload before sending.');
        }
        session.id ??= 's1';
        const outcome = this.run(target, session.id);
        this.announce(target.id);
        return outcome;
      },
      'execution.status': ({ executionId = '' }) =>
        this.outcomes.get(executionId) ?? refusal('EXECUTION_NOT_FOUND', 'execution.status'),
      'execution.cancel': ({ executionId }) => this.outcomes.get(executionId) as ExecutionOutcomeSchema,
    } satisfies FakeHost['answers']);
  }

  session(agentId: string) {
    const session = this.sessions.get(agentId) ?? { id: null, pieces: [], revision: 1 };
    this.sessions.set(agentId, session);
    return session;
  }

  /** Makes this the conversation of the agent. */
  save(agentId: string, id: string, pieces: Piece[]): void {
    this.sessions.set(agentId, { id, pieces, revision: this.session(agentId).revision + 1 });
  }

  select(agentId: string, sessionId: string) {
    this.save(agentId, sessionId, []);
    this.announce(agentId);
    return { agentId, sessionId };
  }

  run(target: ExecutionOutcomeSchema['target'], sessionId: string): ExecutionOutcomeSchema {
    const id = `e${this.outcomes.size + 1}`;
    const startedAt = new Date().toISOString();
    const outcome = { id, target, sessionId, startedAt, status: 'running', failure: null } as ExecutionOutcomeSchema;
    this.outcomes.set(id, outcome);
    return outcome;
  }

  /** An event of an execution, the latest one unless another is named. */
  say(event: DistributiveOmit<ExecutionEvent, 'executionId'>, executionId = `e${this.outcomes.size}`): void {
    this.send('onExecutionEvent', { ...event, executionId } as ExecutionEvent);
  }

  /** The last event of an execution, which has been saved by then. */
  end(status: 'completed' | 'cancelled', executionId = `e${this.outcomes.size}`): void {
    const outcome = this.outcomes.get(executionId) as ExecutionOutcomeSchema;
    this.outcomes.set(executionId, { ...outcome, status: status === 'completed' ? 'succeeded' : 'cancelled' });
    this.say({ type: status }, executionId);
  }

  announce(agentId: string): void {
    const sessionId = this.session(agentId).id ?? undefined;
    this.send('onAgentStateChanged', { workspaceDirectory: null, agentId, kind: 'session', sessionId });
  }
}

type DistributiveOmit<Union, Key extends PropertyKey> = Union extends unknown ? Omit<Union, Key> : never;

const blank: Omit<TranscriptPieceSchema, 'id'> = {
  role: 'assistant',
  text: '',
  activity: false,
  resultOwner: false,
  truncated: false,
};

export const navigator: ChatTarget = { id: 'navigator', name: 'Navigator', kind: 'agent', description: '' };
