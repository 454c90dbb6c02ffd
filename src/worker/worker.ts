/*
 * Takes requests from the host and passes each to the part that deals with it, without waiting for
 * any, so that a stop or a further message gets through while an execution runs. At most one
 * execution is active. The exchanges and the sessions reach it through a function, and so see the
 * present one and not the one at their creation. A start makes the execution, waits for its
 * outcome, posts that as the last event and frees the worker.
 */
import type { ExecutionMessageSchema } from '../contracts/executions/execution-message.js';
import { usersWordsIn } from '../contracts/executions/users-words.js';
import type { StartRequest, WorkerEvent, WorkerRequest } from '../contracts/executions/worker-messages.js';
import { ActiveExecution } from './active-execution.js';
import { Credentials } from './credentials.js';
import { readEnvironment } from './environment.js';
import { Exchanges } from './exchanges.js';
import { ExecutionRun } from './execution-run.js';
import { Models } from './models.js';
import { rehearse } from './rehearsal.js';
import { Sessions } from './sessions.js';

/** Runs the executions of one target, one at a time, and hears the host meanwhile. */
export class Worker {
  /**
   * Set and cleared in #start alone; undefined means that a new execution can begin.
   */
  #active: ActiveExecution | undefined;
  readonly #credentials = new Credentials();
  readonly #exchanges = new Exchanges(() => this.#active);
  readonly #models: Models;
  readonly #sessions: Sessions;
  readonly #run: ExecutionRun;

  constructor(
    variables: Readonly<Record<string, string | undefined>>,
    private readonly post: (event: WorkerEvent) => void,
  ) {
    const environment = readEnvironment(variables);
    const credentials = this.#credentials;
    const models = new Models(environment, credentials);
    const exchanges = this.#exchanges;
    this.#models = models;
    // Built after the models, which it takes, and before the run, which takes it in turn.
    this.#sessions = new Sessions({ environment, credentials, models, exchanges, active: () => this.#active, post });
    this.#run = new ExecutionRun(environment, credentials, models, this.#sessions);
  }

  receive(request: WorkerRequest): void {
    switch (request.type) {
      case 'credentials':
        this.#credentials.receive(request.keys);
        break;
      case 'prepare':
        // What fails here fails again with the first question, and is told there.
        void this.#models
          .find(request.provider, request.model)
          .then(rehearse)
          .catch(() => {});
        break;
      case 'start':
        void this.#start(request);
        break;
      case 'abort':
        // A stop that names another execution, such as one that has just ended, does nothing.
        if (this.#active?.executionId === request.executionId) this.#abort(this.#active);
        break;
      case 'input': {
        const { type, ...input } = request;
        this.#submit(input);
        break;
      }
      case 'operation_result':
      case 'output_result':
      case 'ui_preview_result':
      case 'file_access_result':
      case 'disclosure_result':
      case 'web_access_result':
      case 'own_change_result':
        this.#exchanges.receive(request);
        break;
      case 'cache_stop':
        this.#sessions.cache?.stop();
        break;
      default:
        // Makes the type check fail when a kind of request is added without a case here.
        request satisfies never;
    }
  }

  /** What an extension throws when nobody waits for it any more must not end the work of the agent. */
  noteLateError(error: unknown): void {
    // The stack also names the file that threw. A thrown value that is no Error, such as 7, is
    // told as its text.
    const told = error instanceof Error ? error.stack : String(error);
    if (this.#active) this.#active.trace('runtime', 'Pi extension error', { event: 'later', error: told });
    else console.error('An extension failed between two executions:', told);
  }

  /** Ends with one terminal event, whatever happens. */
  async #start(request: StartRequest): Promise<void> {
    // Made before the check, so that a refusal goes out under the id of the refused request and
    // the running execution is not touched.
    const execution = new ActiveExecution(request.executionId, this.post, this.#credentials);
    if (this.#active) {
      execution.send({ type: 'failed', kind: 'failed', detail: 'The worker is busy with another execution.' });
      return;
    }
    this.#active = execution; // before anything waits: the host may stop it in the same breath
    const outcome = await this.#run.outcome(execution, request);
    // A stop wins over whatever outcome the run came to.
    execution.send(execution.aborted ? { type: 'cancelled' } : outcome);
    // Cleared with no wait after the last event, so a message that arrives while the inputs close
    // is rejected.
    this.#active = undefined;
    await execution.inputs?.close();
  }

  #abort(execution: ActiveExecution): void {
    this.#sessions.cache?.stop();
    // Comes before the exchanges and the session are stopped, so that work which wakes up through
    // them can already see the stop. The execution stays active until #start has posted its end.
    execution.abort();
    this.#exchanges.stop();
    this.#sessions.session?.abort();
  }

  #submit(input: ExecutionMessageSchema): void {
    const { executionId, messageId, mode } = input;
    const active = this.#active;
    if (active?.executionId === executionId && !active.aborted) {
      active.hear(input);
      // Only the words of an accepted message reach the addresses; a rejected one gets a receipt
      // and nothing else.
      this.#sessions.addresses.hearUser(usersWordsIn(input.text));
      return;
    }
    const receipt = { executionId, messageId, mode, status: 'rejected' } as const;
    this.post({ type: 'input', executionId, receipt });
  }
}
