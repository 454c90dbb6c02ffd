const SECONDS = 30;

/** Ends a search that would take too long, or that the caller ends. */
export class SearchTime {
  private readonly limit = AbortSignal.timeout(SECONDS * 1000);
  readonly signal: AbortSignal;
  readonly notice = `The search was stopped after ${SECONDS} seconds. Name a folder further down.`;

  constructor(private readonly caller?: AbortSignal) {
    this.signal = AbortSignal.any(caller ? [caller, this.limit] : [this.limit]);
  }

  /** Whether the time, and not the caller, ended it. */
  get isOver(): boolean {
    return this.limit.aborted && !this.caller?.aborted;
  }
}
