export interface Request {
  readonly operation: string;
  readonly input?: Record<string, unknown>;
  readonly idempotencyKey?: string;
}

/** What the arguments ask for. */
export interface Command {
  /** The operation in whose name the rest of the arguments is refused. */
  readonly operation: string;
  /** Reads the rest, and the input from where it is to come. Throws an `ArgumentError` that says what is wrong. */
  request(): Request | Promise<Request>;
}
