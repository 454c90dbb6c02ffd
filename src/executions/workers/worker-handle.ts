import type { WorkerRequest } from '../../contracts/executions/worker-messages.js';

/** One worker process, from its start to its end. */
export interface WorkerHandle {
  /** Throws when the worker can no longer hear. */
  send(request: WorkerRequest): void;
  /** Every message in the order sent, unchecked. */
  onEvent(listener: (message: unknown) => void): void;
  /** Once, after the last message. */
  onExit(listener: () => void): void;
  /** Ends the process at once, whatever it is doing. */
  kill(): void;
}
