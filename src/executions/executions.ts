import { Refusal } from '../contracts/operation.js';
import type { Execution } from './execution.js';

const MAX_KEPT = 20;

/** The executions in memory, in the order of their begin. */
export class Executions {
  readonly #all = new Map<string, Execution>();
  /** By target. An execution stays here until it is complete. */
  readonly #active = new Map<string, Execution>();

  add(execution: Execution): void {
    this.#all.set(execution.id, execution);
    this.#active.set(execution.target.id, execution);
  }

  find(executionId: string): Execution | undefined {
    return this.#all.get(executionId);
  }

  get(executionId: string): Execution {
    const execution = this.#all.get(executionId);
    if (!execution) throw new Refusal('EXECUTION_NOT_FOUND');
    return execution;
  }

  /** The oldest first. */
  all(): Execution[] {
    return [...this.#all.values()];
  }

  activeOf(targetId: string): Execution | undefined {
    return this.#active.get(targetId);
  }

  active(): Execution[] {
    return [...this.#active.values()];
  }

  release(execution: Execution): void {
    if (this.#active.get(execution.target.id) === execution) this.#active.delete(execution.target.id);
  }

  /** Takes out the oldest beyond those that are kept. What runs always stays. */
  takeOld(): Execution[] {
    const surplus = this.#all.size - MAX_KEPT;
    const old = this.all().filter(({ status }) => status !== 'running');
    return this.#take(old.slice(0, Math.max(surplus, 0)));
  }

  takeOf(targetId: string): Execution[] {
    return this.#take(this.all().filter(({ target }) => target.id === targetId));
  }

  #take(executions: Execution[]): Execution[] {
    for (const { id } of executions) this.#all.delete(id);
    return executions;
  }
}
