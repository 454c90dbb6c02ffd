import { randomUUID } from 'node:crypto';
import type { ModelDestinationSchema } from '../contracts/connections/consent.js';
import type { WorkerEvent, WorkerEventOf, WorkerRequest } from '../contracts/executions/worker-messages.js';
import type { Envelope } from '../contracts/failure.js';
import type { ActiveExecution, OwnEvent } from './active-execution.js';

/** How long the host may think about a question. No answer is a no. */
const QUESTION_LIMIT_MS = 15_000;

type Reply = Extract<WorkerRequest, { callId: string }>;
type Asked = OwnEvent<Extract<WorkerEvent, { callId: string }>>;

/** What waits for one reply. */
interface Pending<Answer> {
  readonly executionId: string;
  settle(answer: Answer): void;
  stop(): void;
}
type Table<Answer> = Map<string, Pending<Answer>>;

/** What the worker asks of the host, and how the answers find their way back. The methods can be passed on alone. */
export class Exchanges {
  readonly #operations: Table<Envelope> = new Map();
  readonly #outputs: Table<Envelope> = new Map();
  readonly #previews: Table<Envelope> = new Map();
  readonly #fileAccess: Table<boolean> = new Map();
  readonly #disclosures: Table<boolean> = new Map();
  readonly #webAccess: Table<boolean> = new Map();
  readonly #ownChanges: Table<boolean> = new Map();

  constructor(private readonly active: () => Pick<ActiveExecution, 'executionId' | 'aborted' | 'send'> | undefined) {}

  get executionId(): string | undefined {
    return this.active()?.executionId;
  }

  /** Calls an operation of the application for the tool call `callId`. What the host refuses is an answer too. */
  readonly invokeOperation = (
    callId: string,
    request: WorkerEventOf<'operation_request'>['request'],
    signal?: AbortSignal,
  ): Promise<Envelope> => {
    const whenStopped = 'Execution stopped; inspect effects before retrying.';
    return this.#request(this.#operations, { type: 'operation_request', callId, request }, whenStopped, signal);
  };

  readonly writeOutput = (
    callId: string,
    input: WorkerEventOf<'output_write'>['input'],
    signal?: AbortSignal,
  ): Promise<Envelope> => {
    const whenStopped = 'Execution stopped; inspect output before retrying.';
    return this.#request(this.#outputs, { type: 'output_write', callId, input }, whenStopped, signal);
  };

  readonly showPreview = (
    callId: string,
    preview: WorkerEventOf<'ui_preview'>['preview'],
    signal?: AbortSignal,
  ): Promise<Envelope> =>
    this.#request(this.#previews, { type: 'ui_preview', callId, preview }, 'Execution stopped.', signal);

  /** Whether the agent may read all of these files now. Ask for every read: the answer can change at any time. */
  readonly authorizeFileRead = (paths: readonly string[], namesOnly?: boolean): Promise<boolean> =>
    this.#question(this.#fileAccess, {
      type: 'file_access_request',
      callId: randomUUID(),
      paths: [...paths],
      namesOnly,
    });

  /** Whether account data may go to this model now. Ask for every request. */
  readonly authorizeDisclosure = (destination: ModelDestinationSchema): Promise<boolean> =>
    this.#question(this.#disclosures, { type: 'disclosure_request', callId: randomUUID(), destination });

  /** Whether the execution knows of no account data, so that it may open any address. */
  readonly authorizeAnyAddress = (): Promise<boolean> =>
    this.#question(this.#webAccess, { type: 'web_access_request', callId: randomUUID() });

  /** Whether the user can get back what the agent is about to replace among its own instructions, skills and scripts. */
  readonly prepareOwnChange = (path: string, text: string): Promise<boolean> =>
    this.#question(this.#ownChanges, { type: 'own_change_request', callId: randomUUID(), path, text });

  receive(reply: Reply): void {
    if ('allowed' in reply) {
      const tables = {
        file_access_result: this.#fileAccess,
        disclosure_result: this.#disclosures,
        web_access_result: this.#webAccess,
        own_change_result: this.#ownChanges,
      };
      settle(tables[reply.type], reply, reply.allowed);
    } else {
      const tables = {
        operation_result: this.#operations,
        output_result: this.#outputs,
        ui_preview_result: this.#previews,
      };
      settle(tables[reply.type], reply, reply.result);
    }
  }

  /** Operations and outputs wait on, until the session stops their tools: the model is told to look at the effects. */
  stop(): void {
    for (const table of [this.#previews, this.#fileAccess, this.#disclosures, this.#webAccess, this.#ownChanges]) {
      for (const pending of [...table.values()]) pending.stop();
    }
  }

  async #request(table: Table<Envelope>, event: Asked, whenStopped: string, signal?: AbortSignal): Promise<Envelope> {
    const active = this.active();
    if (!active || active.aborted || signal?.aborted) throw new Error('Execution stopped.');
    const { executionId } = active;
    return new Promise((resolve, reject) => {
      const end = () => {
        signal?.removeEventListener('abort', stop);
        table.delete(event.callId);
      };
      const settle = (answer: Envelope) => {
        end();
        resolve(answer);
      };
      const stop = () => {
        end();
        reject(new Error(whenStopped));
      };
      signal?.addEventListener('abort', stop);
      table.set(event.callId, { executionId, settle, stop });
      active.send(event);
    });
  }

  async #question(table: Table<boolean>, event: Asked): Promise<boolean> {
    const active = this.active();
    if (!active || active.aborted) return false;
    const { executionId } = active;
    return new Promise((resolve) => {
      const settle = (allowed: boolean) => {
        clearTimeout(timer);
        table.delete(event.callId);
        resolve(allowed && this.active() === active && !active.aborted);
      };
      const stop = () => settle(false);
      const timer = setTimeout(stop, QUESTION_LIMIT_MS);
      table.set(event.callId, { executionId, settle, stop });
      active.send(event);
    });
  }
}

/** A reply that names another execution is not the one: the entry waits on. */
function settle<Answer>(table: Table<Answer>, { callId, executionId }: Reply, answer: Answer): void {
  const pending = table.get(callId);
  if (pending?.executionId === executionId) pending.settle(answer);
}
