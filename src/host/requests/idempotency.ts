import type { OperationId } from '../../contracts/catalogue.js';
import { Refusal } from '../../contracts/operation.js';
import type { Registry } from '../../contracts/registry.js';

/** The key under which a reply is to be kept, if any. A key that would have no effect is refused, not ignored. */
export function replayKey(
  { operations }: Registry,
  operation: OperationId,
  key: string | undefined,
): string | undefined {
  const contract = operations.get(operation);
  if (key === undefined) {
    if (contract?.needsKey !== undefined) refuse(contract.needsKey);
    return undefined;
  }
  if (contract && !contract.repeat) {
    const takers = [...operations].flatMap(([id, { repeat }]) => (repeat ? [id] : []));
    refuse(`Only for ${takers.join(', ')}`);
  }
  return contract?.repeat === 'replayed' ? key : undefined;
}

const MAX_KEYS = 256;

/** Remembers replies for as long as the application runs, so that a repeated request starts no work. */
export class ReplayTable<Reply> {
  readonly #replies = new Map<string, { fingerprint: string; reply: Promise<Reply> }>();

  /** The fingerprint tells a repeat from another request that uses the key by mistake. */
  replyTo(key: string, fingerprint: string, start: () => Promise<Reply>): Promise<Reply> {
    const known = this.#replies.get(key);
    if (known?.fingerprint === fingerprint) return known.reply;
    if (known) refuse('This key was already used with a different request.');
    if (this.#replies.size >= MAX_KEYS) {
      refuse(`This app lifetime has reached its ${MAX_KEYS}-key limit. No work was started.`);
    }
    const reply = start();
    this.#replies.set(key, { fingerprint, reply });
    return reply;
  }
}

function refuse(detail: string): never {
  throw new Refusal('INVALID_REQUEST', detail, ['idempotencyKey']);
}
