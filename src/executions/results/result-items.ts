import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import type { ResultItemSchema } from '../../contracts/executions/results.js';
import { readJson } from '../../contracts/json.js';
import { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import type { UiPreview } from '../../contracts/outputs/ui-preview.js';

/** As many as a conversation loads. */
const MAX_ITEMS = 200;

/** What users have made of previews, by the preview's id. */
export type Saves = ReadonlyMap<string, OutputWriteResultSchema>;

/**
 * All that an execution has to show: first its previews, then its files. When there are too many, the files that were
 * written longest ago stay out; the user finds them in the output folder, but an unsaved preview nowhere else.
 */
export function resultItems(
  record: ExecutionRecordSchema,
  previews: readonly UiPreview[],
  saves: Saves,
): { items: ResultItemSchema[]; omitted: number } {
  const shown = previews.map((preview): ResultItemSchema => {
    const output = saves.get(preview.id);
    return output ? { kind: 'output', output } : { kind: 'preview', preview };
  });
  const written = writtenOutputs(record);
  const omitted = Math.max(shown.length + written.length - MAX_ITEMS, 0);
  const oldest = new Set(written.toSorted(byTime).slice(0, omitted));
  const files = written.filter((output) => !oldest.has(output));
  return { items: [...shown, ...files.map((output) => ({ kind: 'output' as const, output }))], omitted };
}

const byTime = (left: OutputWriteResultSchema, right: OutputWriteResultSchema): number =>
  Date.parse(left.writtenAt) - Date.parse(right.writtenAt);

/** The last version of each file, in the order in which the files were begun. */
function writtenOutputs({ analysis }: ExecutionRecordSchema): OutputWriteResultSchema[] {
  const outputs = new Map<string, OutputWriteResultSchema>();
  for (const { kind, truncated, data } of analysis?.events ?? []) {
    const output = kind === 'output' && !truncated ? outputOf(data) : undefined;
    if (output) outputs.set(output.path, output);
  }
  return [...outputs.values()];
}

/** Evidence is cut and redacted; a receipt that suffered from it is no receipt. */
const outputOf = (data: string): OutputWriteResultSchema | undefined =>
  OutputWriteResultSchema.safeParse(readJson(data)).data;
