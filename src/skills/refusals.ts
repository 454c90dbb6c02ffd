import { type Family, Refusal } from '../contracts/operation.js';
import type { Handler, ServedFamily } from '../contracts/serve.js';
import { storageFault } from '../kernel/storage-fault.js';

/** The same family, of which every failure says to the caller what `detailOf` makes of it. */
export const explaining = <F extends Family>(
  detailOf: (error: unknown) => string,
  { family, handlers }: ServedFamily<F>,
): ServedFamily<F> => {
  const explained = Object.entries(handlers).map(([id, handle]): [string, Handler] => [
    id,
    (...request) =>
      handle(...request).catch((error) => {
        throw new Refusal('INVALID_REQUEST', detailOf(error));
      }),
  ]);
  return { family, handlers: Object.fromEntries(explained) };
};

export const messageOr =
  (otherwise: string) =>
  (error: unknown): string =>
    storageFault(error) ?? ((error instanceof Error && error.message) || otherwise);
