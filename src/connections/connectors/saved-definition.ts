import { ConnectorSaveSchema, MAX_DEFINITION_BYTES } from '../../contracts/connections/drafts.js';
import { TransportDefinitionSchema } from '../../contracts/connections/transport-definition.js';
import { Refusal } from '../../contracts/operation.js';
import { jsonBytes } from '../../contracts/request.js';

const MAX_ISSUES = 8;

/** Tells whoever has written a definition what is wrong with it, by its own fields. */
export function checkedDefinition(request: {
  definition: Record<string, unknown>;
  expectedRevision: number;
}): ConnectorSaveSchema {
  const { definition } = request;
  if (definition.transport === 'cli' || definition.transport === 'api') {
    const { data, error } = TransportDefinitionSchema.safeParse(definition);
    if (error) {
      const issues = error.issues.slice(0, MAX_ISSUES);
      const texts = issues.map(({ message }) => message);
      throw new Refusal(
        'INVALID_REQUEST',
        texts.join('; '),
        issues.map(({ path }) => path.join('.')),
      );
    }
    if (jsonBytes(data) > MAX_DEFINITION_BYTES) throw new Refusal('INVALID_REQUEST', TOO_LARGE, ['definition']);
  }
  return ConnectorSaveSchema.parse(request);
}

const TOO_LARGE = `Definition exceeds ${MAX_DEFINITION_BYTES} bytes. Keep a small coherent operation set and compact descriptions; do not silently drop requested capabilities.`;
