import type { ExecutionInspectSchema, ExecutionSectionSchema } from '../../contracts/executions/inspection.js';
import { JSON_PAYLOAD_BUDGET, MAX_JSON_BYTES } from '../../contracts/limits.js';
import { Refusal } from '../../contracts/operation.js';
import { fitsBorder, jsonBytes } from '../../contracts/request.js';
import { textPage } from '../../kernel/pages.js';
import { cutText } from '../../kernel/text.js';
import type { InspectedSection } from './inspected-sections.js';

/** The longest piece from the offset on whose reply can still be sent. */
export function inspectionPage(
  { content, sha256, totalBytes }: Pick<InspectedSection, 'content' | 'sha256' | 'totalBytes'>,
  { executionId, section, offset, expectedHash }: ExecutionInspectSchema,
): ExecutionSectionSchema {
  if (expectedHash !== undefined && expectedHash !== sha256) {
    throw new Refusal('AGENT_CONFLICT', 'Execution evidence changed. Restart this paginated read.');
  }
  const page = (units: number): ExecutionSectionSchema => ({
    executionId,
    section,
    sha256,
    ...textPage(content, offset, { units }),
    totalBytes,
  });
  const room = MAX_JSON_BYTES - jsonBytes({ ok: true, data: { ...page(0), nextOffset: content.length } });
  let units = cutText(content, { units: JSON_PAYLOAD_BUDGET, jsonBytes: room }, offset).length;
  // The rest of the reply is a few bytes shorter than it can be.
  while (units < JSON_PAYLOAD_BUDGET && offset + units < content.length) {
    if (!fitsBorder({ ok: true, data: page(units + 1) })) break;
    units++;
  }
  return page(units);
}
