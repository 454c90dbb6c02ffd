import { timeLimit } from '../time-limit.js';

const SECONDS = 30;

/** Ends a search that would take too long, or that the caller ends. */
export class SearchTime {
  readonly signal: AbortSignal;
  readonly notice = `The search was stopped after ${SECONDS} seconds. Name a folder further down.`;

  constructor(private readonly caller?: AbortSignal) {
    this.signal = timeLimit(SECONDS * 1000, caller);
  }

  /** Whether the time, and not the caller, ended it. */
  get isOver(): boolean {
    return this.signal.aborted && !this.caller?.aborted;
  }
}
