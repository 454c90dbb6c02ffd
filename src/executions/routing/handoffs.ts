import { conflict } from '../../contracts/agents/refusals.js';
import type { AgentRequestContext, Call } from '../../contracts/call.js';
import type { ExecutionStartSchema } from '../../contracts/executions/execution.js';
import type { ExecutionOutcomeSchema, HandoffSchema } from '../../contracts/executions/execution-outcome.js';
import type { HandoffReplySchema, HandoffRequestSchema } from '../../contracts/executions/routing.js';
import { Refusal } from '../../contracts/operation.js';
import { cutText } from '../../kernel/text.js';
import type { AgentRuntime } from '../agent-runtime.js';
import { liveOutcome } from '../start/live-outcome.js';
import type { RouteDecision } from './agent-routing.js';
import type { Destination } from './candidates.js';
import type { RouteDecisions } from './route-decisions.js';

/** How much of what the user has said goes along; the latest words stand first. */
const MAX_WORDS = 20_000;

export interface HandoffServices {
  readonly runtime: Pick<
    AgentRuntime,
    'isBusy' | 'requestHandoff' | 'status' | 'noteContinuation' | 'connectionContext' | 'handoffImages' | 'handoffFiles'
  >;
  readonly decisions: Pick<RouteDecisions, 'of'>;
  readonly workspace: () => string;
  readonly destinations: () => Promise<readonly Destination[]>;
  readonly sessions: { current(agentId: string): Promise<string | null> };
  readonly start: (request: ExecutionStartSchema, call: Call) => Promise<ExecutionOutcomeSchema>;
}

/** Passes conversations on. The primary assistant requests it; it happens when its turn has ended and the user goes on. */
export class Handoffs {
  /** What has been continued since the application started, so that nothing is sent twice. */
  readonly #continued = new Map<string, Promise<ExecutionOutcomeSchema>>();
  /** What the user had said when a request was handed over, by the execution that did so. */
  readonly #usersWords = new Map<string, string>();

  constructor(private readonly services: HandoffServices) {}

  /** What the chooser decides, as long as the user wants that agent to be given work. */
  async decide({ executionId, mayGiveWork }: AgentRequestContext, context: string): Promise<RouteDecision> {
    const decision = await this.services.decisions.of(executionId, context);
    const isWanted = decision.source === 'language-model' || (await mayGiveWork(decision.targetId));
    return isWanted ? decision : { source: 'language-model', reason: 'no-decision' };
  }

  /** A destination that the chooser is sure of counts more than the one that the assistant has named. */
  async request(agent: AgentRequestContext, { targetId, context }: HandoffRequestSchema): Promise<HandoffReplySchema> {
    const { runtime, destinations } = this.services;
    const { executionId } = agent;
    const usersWords = cutText(await agent.usersWords(), { units: MAX_WORDS });
    const decision = await this.decide(agent, context);
    const destination = decision.source === 'kivo' ? decision.targetId : targetId;
    const target = (await destinations()).find(({ id }) => id === destination);
    if (!target) {
      const detail = 'Choose an available destination from agents.specialists; the request was not sent.';
      throw new Refusal('AGENT_NOT_FOUND', detail, ['targetId']);
    }
    if (runtime.isBusy(target.id)) throw new Refusal('EXECUTION_BUSY', undefined, ['targetId']);
    const handoff = runtime.requestHandoff(executionId, target, context);
    this.#usersWords.set(executionId, usersWords);
    return { status: 'requested', source: decision.source, handoff };
  }

  /** Asked again, it tells how the execution stands that it has started already. */
  continue(executionId: string): Promise<ExecutionOutcomeSchema> {
    const key = `${this.services.workspace()}:${executionId}`;
    const known = this.#continued.get(key);
    if (known) return known.then((begun) => liveOutcome(this.services.runtime, begun.id) ?? begun);
    const start = this.#start(executionId, this.#handoffOf(executionId));
    this.#continued.set(key, start);
    start.catch(() => this.#continued.delete(key)); // nothing was sent, so it may be tried again
    return start;
  }

  #handoffOf(executionId: string): HandoffSchema {
    const { runtime, workspace } = this.services;
    const source = liveOutcome(runtime, executionId);
    if (!source) {
      throw conflict(
        'Source execution is no longer live. Inspect its retained record and existing specialist conversation before manually continuing; nothing was sent.',
      );
    }
    if (source.workspaceDirectory !== workspace() || source.status !== 'succeeded' || !source.handoff) {
      throw conflict('Wait for a successful Ask handoff in this workspace. Nothing was sent.');
    }
    return source.handoff;
  }

  async #start(executionId: string, handoff: HandoffSchema): Promise<ExecutionOutcomeSchema> {
    const { runtime, sessions, start } = this.services;
    const { target, prompt } = handoff;
    const context = runtime.connectionContext(executionId);
    const request: ExecutionStartSchema = {
      target,
      prompt,
      intent: 'conversation',
      expectedSessionId: await sessions.current(target.id),
      images: runtime.handoffImages(executionId),
      files: runtime.handoffFiles(executionId),
      connectionIds: context?.explicitConnectionIds ?? context?.selectedConnectionIds,
    };
    const outcome = await start(request, {
      userStarted: false,
      actsForUser: context?.actsForUser ?? false,
      usersWords: this.#usersWords.get(executionId) ?? '',
      begunIn: context?.sessionId,
      handoffSources: context?.connectionSources ?? [],
      hasHeardOfAccounts: context?.hasHeardOfAccounts ?? false,
    });
    runtime.noteContinuation(executionId, outcome.id);
    return outcome;
  }
}
