import type { OperationId } from '../contracts/catalogue.js';
import { Refusal } from '../contracts/operation.js';

/** The first reply to their key is kept and given again. */
const replayed: ReadonlySet<OperationId> = new Set<OperationId>([
  'execution.start',
  'execution.message',
  'provider.check',
  'provider.auth.login',
  'provider.auth.submit',
  'vopra.cli.run',
]);

/** Their services keep receipts of their own, which outlast the application. */
const receipted: ReadonlySet<OperationId> = new Set<OperationId>([
  'agents.create',
  'agents.import',
  'output.write',
  'syslog.save',
  'devices.snapshots.collect',
  'pi.plugins.install',
  'evaluations.start',
]);

/** The key under which a reply is to be kept, if any. A key that would have no effect is refused, not ignored. */
export function replayKey(operation: OperationId, key: string | undefined): string | undefined {
  if (key === undefined) {
    if (operation === 'vopra.cli.run') {
      refuse(
        'Supply a new idempotencyKey for each intended torvek invocation; reuse it only for the same request retry.',
      );
    }
    return undefined;
  }
  if (replayed.has(operation)) return key;
  if (!receipted.has(operation)) refuse(`Only for ${[...replayed, ...receipted].join(', ')}`);
  return undefined;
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
