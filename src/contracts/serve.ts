import type { Call } from './call.js';
import type { ErrorCode } from './failure.js';
import { type Family, type Handlers, type Operation, Refusal, type Refuse } from './operation.js';

/** A handler of any operation. Its input has passed the contract that the compiler checked it against. */
export type Handler = (input: unknown, refuse: Refuse<ErrorCode>, call: Call) => Promise<unknown>;

/** A family of operations and who answers them. */
export interface ServedFamily<F extends Family = Family> {
  readonly family: F;
  readonly handlers: Readonly<Record<string, Handler>>;
}

/** With a refusal in place of handlers, because something that they need is missing here, every operation answers it. */
export function serve<F extends Family & Record<string, Operation>>(
  family: F,
  handlers: Handlers<F, Call> | Refusal,
): ServedFamily<F> {
  if (!(handlers instanceof Refusal)) return { family, handlers: handlers as unknown as ServedFamily['handlers'] };
  const refuse = async () => {
    throw handlers;
  };
  return { family, handlers: Object.fromEntries(Object.keys(family).map((id) => [id, refuse])) };
}
