import type { AgentRecordSchema } from './agent.js';

/** What a user may change on a system agent; the rest of it comes with the application. */
export const systemSettings = [
  'resourceSelection',
  'tier',
  'connections',
  'enabledConnectors',
  'inputs',
  'new',
  'codemode',
  'bash',
  'ontologyAccess',
] as const satisfies readonly (keyof AgentRecordSchema)[];

const editable: ReadonlySet<string> = new Set(systemSettings);

export const canEditAgentField = ({ ownership }: Pick<AgentRecordSchema, 'ownership'>, field: string): boolean =>
  ownership === 'user' || editable.has(field);
