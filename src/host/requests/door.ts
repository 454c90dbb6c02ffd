import { failure } from '../../contracts/failure.js';
import type { Invoke } from './invoke.js';

const turnAway: Invoke = async () => {
  const envelope = failure('APP_UNAVAILABLE', 'request');
  return { envelope, text: JSON.stringify(envelope) };
};

/** Stands before the operations: requests wait while the application starts and are turned away when it quits. */
export class Door {
  #open: (invoke: Invoke) => void = () => {};
  readonly #opened = new Promise<Invoke>((resolve) => {
    this.#open = resolve;
  });
  #closed = false;

  open(invoke: Invoke): void {
    this.#open(invoke);
  }

  close(): void {
    this.#closed = true;
    this.#open(turnAway); // for those who wait for a start that has failed
  }

  readonly invoke: Invoke = async (...request) => {
    const invoke = await this.#opened;
    return this.#closed ? turnAway(...request) : invoke(...request);
  };
}
