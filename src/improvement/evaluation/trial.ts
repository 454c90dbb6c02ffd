import { setTimeout as wait } from 'node:timers/promises';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { targetKindOf } from '../../contracts/agents/assistant.js';
import type { ExecutionOutcomeSchema } from '../../contracts/executions/execution-outcome.js';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import type { DataOf, InputOf, OfferedId } from '../../contracts/families.js';
import type { ModelTierSchema } from '../../contracts/models/provider.js';
import { CodedError } from '../../kernel/errors.js';
import { cutText } from '../../kernel/text.js';
import type { Copy } from './copy.js';

/** The agent could not do its task; the code tells why. */
export class Blocked extends CodedError {}

/** What runs have done, as it was recorded. */
export type Evidence = readonly ExecutionRecordSchema[];

const LOOK_MS = 50;

/** One agent and its task in a copy of the application. */
export class Trial {
  readonly executionIds: string[] = [];
  /** Every agent that had a hand in the task. */
  readonly agents: AgentRecordSchema[] = [];
  toolErrors = 0;
  #agent: AgentRecordSchema | undefined;

  constructor(
    private readonly copy: Copy,
    /** Data and workspace of the copy. */
    readonly directory: string,
    private readonly tier: ModelTierSchema,
    private readonly signal: AbortSignal,
  ) {}

  get services(): Copy['services'] {
    return this.copy.services;
  }

  get agent(): AgentRecordSchema {
    if (!this.#agent) throw new Error('Nobody is tried yet.');
    return this.#agent;
  }

  set agent(agent: AgentRecordSchema) {
    this.#agent = agent;
    this.agents.push(agent);
  }

  /** Asks the copy as its user. Any refusal ends the trial. */
  async request<Id extends OfferedId>(operation: Id, input: InputOf<Id>): Promise<DataOf<Id>> {
    const envelope = await this.copy.ask(operation, input as object);
    if (!envelope.ok) throw new Blocked(envelope.error.code, envelope.error.message);
    return envelope.data as DataOf<Id>;
  }

  /** Gives the agent its task, and follows it to the end. */
  async ask(prompt: string): Promise<Evidence> {
    this.signal.throwIfAborted();
    const { id, name } = this.agent;
    await this.request('agents.newSession', { agentId: id });
    const started = await this.request('execution.start', {
      target: { id, name: cutText(name, { units: 80 }), kind: targetKindOf(id) },
      prompt,
      intent: 'activation',
      tier: this.tier,
    });
    const first = await this.#follow(started);
    const { handoff } = first.outcome;
    if (!handoff) return [first];
    // The assistant leaves some tasks to others. The user's window goes on with them in the same way.
    this.agents.push(await this.services.agents.get(handoff.target.id));
    return [first, await this.#follow(await this.request('agents.handoff.continue', { executionId: started.id }))];
  }

  async #follow({ id }: ExecutionOutcomeSchema): Promise<ExecutionRecordSchema> {
    this.executionIds.push(id);
    const { runtime, records } = this.services;
    while (runtime.status(id).status === 'running') await wait(LOOK_MS, undefined, { signal: this.signal });
    const record = await records.find(id);
    const { status, failure } = record.outcome;
    if (status !== 'succeeded') throw new Blocked(failure?.code ?? status);
    return record;
  }

  /** Call it before the copy ends, which then knows nothing of its runs any more. */
  count(): void {
    const tools = this.executionIds.flatMap((id) => this.services.runtime.tools(id));
    const isError = ({ status, operationSucceeded }: (typeof tools)[number]) =>
      status === 'failed' || operationSucceeded === false;
    this.toolErrors = tools.filter(isError).length;
  }
}

/** Whether one of the runs has called the operation with success. */
export const hasCalled = (evidence: Evidence, operation: OfferedId): boolean =>
  evidence.some(({ tools }) =>
    tools.some((tool) => tool.operation === operation && tool.status === 'succeeded' && tool.operationSucceeded),
  );
