import type { ExecutionInspectSchema, ExecutionSectionSchema } from '../../contracts/executions/inspection.js';
import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import { fitsBorder } from '../../contracts/request.js';
import { AgentStoreError } from '../../kernel/errors.js';
import { textPage } from '../../kernel/pages.js';
import type { InspectedSection } from './inspected-sections.js';

/** The longest piece from the offset on whose reply can still be sent. */
export function inspectionPage(
  { content, sha256, totalBytes }: Pick<InspectedSection, 'content' | 'sha256' | 'totalBytes'>,
  { executionId, section, offset, expectedHash }: ExecutionInspectSchema,
): ExecutionSectionSchema {
  if (expectedHash !== undefined && expectedHash !== sha256) {
    throw new AgentStoreError('AGENT_CONFLICT', 'Execution evidence changed. Restart this paginated read.');
  }
  const page = (units: number): ExecutionSectionSchema => ({
    executionId,
    section,
    sha256,
    ...textPage(content, offset, { units }),
    totalBytes,
  });
  let units = 0;
  // How much fits depends on the characters, many of which are longer in JSON.
  for (let surplus = JSON_PAYLOAD_BUDGET; units < surplus; ) {
    const middle = Math.ceil((units + surplus) / 2);
    if (fitsBorder({ ok: true, data: page(middle) })) units = middle;
    else surplus = middle - 1;
  }
  return page(units);
}
