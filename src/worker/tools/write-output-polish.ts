import type { Exchanges } from '../exchanges.js';

/** The road by which results reach the host. */
export type OutputPublisher = Pick<Exchanges, 'executionId' | 'writeOutput' | 'showPreview'>;

const MAX_REMEMBERED = 512;

const sharedPolishBudgets = new WeakMap<OutputPublisher, Set<string>>();

/**
 * Whether the model may be asked to improve what it has just published. That happens once for each file, and for each
 * kind of preview, in an execution: otherwise it would polish for ever.
 */
export function consumeOutputPolishAllowance(
  publisher: OutputPublisher,
  executionId: string | undefined,
  target: string,
  hasWarnings: boolean,
): boolean {
  if (!hasWarnings) return false;
  const keys = sharedPolishBudgets.get(publisher) ?? new Set();
  sharedPolishBudgets.set(publisher, keys);
  const key = `${executionId ?? 'default'}:${target}`;
  if (keys.has(key)) return false;
  keys.add(key);
  const [oldest] = keys;
  if (keys.size > MAX_REMEMBERED && oldest !== undefined) keys.delete(oldest);
  return true;
}
