import type { AgentTransferResultSchema } from '../../contracts/agents/bundles.js';
import { Refusal } from '../../contracts/operation.js';
import { jsonBytes } from '../../contracts/request.js';
import { failedWith, isMissing } from '../../kernel/errors.js';
import { cutText } from '../../kernel/text.js';

const MAX_BYTES = 8_000;

/** Leaves out checks from the end until a reply holds the rest. All of them stand at `notesPath`. */
export function boundedResult(result: AgentTransferResultSchema, count: number): AgentTransferResultSchema {
  const checks = result.checks.slice(0, count).map((check) => cutText(check, { units: 400 }));
  while (checks.length > 0 && jsonBytes({ ok: true, data: { ...result, checks } }) > MAX_BYTES) checks.pop();
  return { ...result, checks };
}

/** Whatever was not foreseen comes from the disk, or from a store that has no place left. */
export function explainTransfer(error: unknown): never {
  if (error instanceof Refusal) throw error;
  const detail = failedWith(error, 'EEXIST')
    ? 'The export file already exists. Choose a new filename.'
    : isMissing(error)
      ? 'A required file or directory was not found. Check the bundle path and source resources.'
      : 'Transfer could not finish. Check file access and dependency limits; copied dependencies may remain. Retry import with the same unchanged file and request key.';
  throw new Refusal('AGENT_STORAGE_FAILED', detail).because(error);
}
