import type { z } from 'zod';
import type { Call } from './call.js';
import type { ErrorCode } from './failure.js';
import { type Family, type Operation, Refusal } from './operation.js';

/** What a handler knows of the request beside its input. */
interface HandledCall<Code extends ErrorCode> extends Call {
  /** Ends the operation with a code of its own contract. */
  readonly refuse: (
    code: Code | 'INVALID_REQUEST' | 'APP_UNAVAILABLE' | 'INTERNAL_ERROR',
    detail?: string,
    fields?: readonly string[],
  ) => never;
}

type Handlers<F extends Record<string, Operation>> = {
  readonly [Id in keyof F]: (
    input: z.output<F[Id]['input']>,
    call: HandledCall<F[Id]['errors'][number]>,
  ) => Promise<z.input<F[Id]['reply']>>;
};

/** A handler of any operation. Its input has passed the contract that the compiler checked it against. */
export type Handler = (input: unknown, call: HandledCall<ErrorCode>) => Promise<unknown>;

/** A family of operations and who answers them. */
export interface ServedFamily<F extends Family = Family> {
  readonly family: F;
  readonly handlers: Readonly<Record<string, Handler>>;
}

/** With a refusal in place of handlers, because something that they need is missing here, every operation answers it. */
export function serve<F extends Family & Record<string, Operation>>(
  family: F,
  handlers: Handlers<F> | Refusal,
): ServedFamily<F> {
  if (!(handlers instanceof Refusal)) return { family, handlers: handlers as unknown as ServedFamily['handlers'] };
  const refuse = async () => {
    throw handlers;
  };
  return { family, handlers: Object.fromEntries(Object.keys(family).map((id) => [id, refuse])) };
}

/** A served family of which callers are told every failure as `explain` puts it. */
export function explaining<F extends Family>(
  explain: (error: unknown) => unknown,
  { family, handlers }: ServedFamily<F>,
): ServedFamily<F> {
  const explained = Object.entries(handlers).map(([id, handle]): [string, Handler] => [
    id,
    async (...request) => {
      try {
        return await handle(...request);
      } catch (error) {
        throw explain(error);
      }
    },
  ]);
  return { family, handlers: Object.fromEntries(explained) };
}
