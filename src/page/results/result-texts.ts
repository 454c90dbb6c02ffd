import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { phrase, t } from '../shared/language/translate.js';
import type { Parts } from '../shared/parts.js';
import type { Result } from './use-result.js';

const endings = new Map([
  ['running', phrase('Task still running')],
  ['cancelled', phrase('Task stopped; review this result')],
  ['failed', phrase('Task failed; review this result')],
]);

/** Where the result is, and what became of the task that it comes from. */
export function statusOf(
  { executionStatus = '', partial }: Pick<Parts['OutputCard'], 'executionStatus' | 'partial'>,
  receipt: OutputWriteResultSchema | undefined,
): string {
  const place = !receipt
    ? t('Not saved to Output')
    : receipt.archivePath
      ? t('Updated in Output')
      : t('Saved to Output');
  const ending = endings.get(executionStatus) ?? (partial ? phrase('Execution incomplete') : '');
  return ending ? `${place} · ${t(ending)}` : place;
}

/** What a small card says in place of the result. */
export function shortOf({ kind, summary }: Pick<Result, 'kind' | 'summary'>): string {
  if (kind === 'report') return t('Open the preview to explore this report.');
  if (kind === 'html') return t('Open the preview to view this page.');
  if (kind === 'other') return t('Open the saved file to view this format.');
  return summary || t('Open the preview to view this result.');
}
