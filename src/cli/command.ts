import { callCommand } from './call.js';
import { asksForHelp, helpCommand } from './help.js';
import { shortCommand } from './short-command.js';

export interface Request {
  readonly operation: string;
  readonly input?: Record<string, unknown>;
  readonly idempotencyKey?: string;
}

export interface Command {
  /** In its name the rest of the arguments is refused. */
  readonly operation: string;
  /** Reads the rest, and the input from where it is to come. Throws an `ArgumentError` that says what is wrong. */
  request(): Request | Promise<Request>;
}

export function commandOf(args: readonly string[]): Command {
  if (asksForHelp(args)) return helpCommand(args);
  return args[0] === 'call' ? callCommand(args.slice(1)) : shortCommand(args);
}
