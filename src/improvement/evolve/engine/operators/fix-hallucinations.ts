import { compareUnits } from '../../../../kernel/collation.js';
import { type Changes, type Scope, scopeGrants } from '../scope.js';
import type { StepContext } from '../signals.js';
import { skillText } from './skill-text.js';

const NAME = 'tool-name-corrections';

/** Teaches the right names of tools that the agent has called by wrong ones. */
export function fixHallucinations({ signals, workspace }: StepContext, scope: Scope): Changes {
  const corrections = Object.entries(signals.PatternDetector?.hallucination_map ?? {});
  if (corrections.length === 0 || !scopeGrants(scope, 'skills')) return { count: 0, details: {} };
  const rows = corrections
    .sort(([left], [right]) => compareUnits(left, right))
    .map(([wrong, right]) => `| \`${wrong}\` | \`${right}\` |`);
  const body = [
    '# Tool Name Corrections',
    '',
    'Use EXACT tool names. Common mistakes and their corrections:',
    '',
    '| Wrong Name | Correct Name |',
    '| --- | --- |',
    ...rows,
    '',
    'Always verify tool names against the available tool list before calling.',
    '',
  ].join('\n');
  workspace.writeSkill(NAME, skillText(NAME, 'Maps commonly hallucinated tool names to correct names', body));
  return { count: 1, details: {} };
}
