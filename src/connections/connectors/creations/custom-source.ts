import type { CustomConnectionSourceSchema } from '../../../contracts/connections/creations.js';
import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';

/** Whether a connector uses the program or the address that the user has named, and signs in as the user wants. */
export function matchesSource(
  { definition }: Pick<ConnectorDraftSchema, 'definition'>,
  source: CustomConnectionSourceSchema,
): boolean {
  if (definition.transport === 'gh-rest' || definition.transport !== source.transport) return false;
  const isPlace =
    source.transport === 'cli' ? definition.executable === source.executable : definition.baseUrl === source.baseUrl;
  return isPlace && (source.authentication === 'auto' || source.authentication === definition.auth.kind);
}
