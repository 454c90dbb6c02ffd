import type { ArtifactModeSchema, MutationReportSchema } from '../../../contracts/improvement/diagnosis.js';

export type Family = 'prompts' | 'skills' | 'memory' | 'tools';

/** What of an agent a plan may change. */
export type Scope = Readonly<Partial<Record<Family, ArtifactModeSchema>>>;

export const scopeGrants = (scope: Scope, family: Family): boolean =>
  scope[family] === 'rw' || scope[family] === 'append';

/** How much an operator has changed. */
export type Changes = Omit<MutationReportSchema, 'operator_name'>;
