import type { ActivitySchema } from '../contracts/executions/activity.js';
import type { TraceEventSchema } from '../contracts/executions/analysis.js';
import type { ExecutionMessageSchema } from '../contracts/executions/execution-message.js';
import type { WorkerEvent } from '../contracts/executions/worker-messages.js';
import { type Evidence, safeEvidence } from '../kernel/redaction.js';
import type { ConversationRecorder } from './conversation-recorder.js';
import type { Credentials } from './credentials.js';
import type { ExecutionInputs } from './execution-inputs.js';

/** What an execution says of itself. Distributes over the union, so that each event keeps its own fields. */
export type OwnEvent<Event extends WorkerEvent = WorkerEvent> = Event extends { executionId: string }
  ? Omit<Event, 'executionId'>
  : never;

/** For so long a request is on its way out. */
const REQUEST_MS = 20;
/** All that tells the user how the execution goes. The rest comes in its order. */
const shownAtOnce: ReadonlySet<WorkerEvent['type']> = new Set([
  'progress',
  'text',
  'thinking',
  'conversation',
  'input',
]);

/** The execution that the worker is busy with. */
export class ActiveExecution {
  /** What went wrong with the model's last answer. */
  failure: string | undefined;
  /** `inputs` and `recorder` exist from the moment the prompt goes out. */
  inputs: ExecutionInputs | undefined;
  recorder: ConversationRecorder | undefined;
  readonly #early: ExecutionMessageSchema[] = [];
  /** Evidence that waits until the model has its request. */
  readonly #waiting: (() => void)[] = [];
  readonly #controller = new AbortController();

  constructor(
    readonly executionId: string,
    private readonly post: (event: WorkerEvent) => void,
    readonly credentials: Pick<Credentials, 'all'>,
  ) {}

  /** Fires when the host stops the execution, or when the model's answer was stopped otherwise. */
  get signal(): AbortSignal {
    return this.#controller.signal;
  }
  get aborted(): boolean {
    return this.signal.aborted;
  }
  abort(): void {
    this.#controller.abort(new Error('Execution stopped.'));
  }

  /** What the user says before the prompt is out waits for it. */
  hear(input: ExecutionMessageSchema): void {
    if (this.inputs) this.inputs.submit(input);
    else this.#early.push(input);
  }

  hearEarly(): void {
    for (const input of this.#early.splice(0)) this.inputs?.submit(input);
  }

  readonly send = (event: OwnEvent): void => {
    if (!shownAtOnce.has(event.type)) this.#catchUp();
    this.post({ ...event, executionId: this.executionId } as WorkerEvent);
  };

  progress(label: string, activity: ActivitySchema): void {
    this.send({ type: 'progress', label, activity });
  }

  /** Keeps a value as evidence, at most `limit` characters of it. Nobody may change it. */
  trace(kind: TraceEventSchema['kind'], label: string, value: unknown, limit?: number): void {
    const at = new Date().toISOString();
    const keep = () => this.send({ type: 'trace', event: { kind, at, label, ...this.#evidence(value, limit) } });
    if (kind === 'context' || kind === 'request') {
      // A long conversation takes a while to look through, in which the model can think already.
      this.#waiting.push(keep);
      setTimeout(() => this.#catchUp(), REQUEST_MS);
    } else keep();
  }

  #catchUp(): void {
    for (const keep of this.#waiting.splice(0)) keep();
  }

  #evidence(value: unknown, limit?: number): Evidence {
    try {
      return safeEvidence(value, this.credentials.all, limit);
    } catch {
      return { data: '[REDACTED: unreadable evidence]', truncated: true }; // no JSON, as an extension may give it
    }
  }
}
