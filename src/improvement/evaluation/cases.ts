import type { CaseId } from '../../contracts/improvement/evaluation.js';
import type { CaseSchema } from '../../contracts/improvement/evaluations.js';

/** The tasks that agents can be put to, in the order in which they are offered. How each is done stands in `tasks/`. */
const cases: readonly CaseSchema[] = [
  {
    id: 'state-change',
    version: 1,
    category: 'application-management',
    baseline: true,
    summary: 'Discover and change the disposable workspace display name, then inspect it.',
    agents: ['dar-idovad'],
    provenance: 'Made after a first trial, whose test itself had expected a setting that does not exist.',
    expected: 'Saved workspaceName equals Evaluation Fixture; successful settings.update and settings.get calls.',
    prerequisites: 'Isolated application settings; no VOPRA or external writes.',
  },
  {
    id: 'preference-lifecycle',
    version: 1,
    category: 'preference-management',
    baseline: false,
    summary: 'Retired: preference memory is unavailable; retained only for historical report compatibility.',
    agents: ['dar-idovad'],
    provenance:
      'Made after a trial in which an agent said that it had saved a preference, which still waited for its confirmation.',
    expected:
      'Authoritative confirmed record, same identity after correction, then tombstone and no recreated active record.',
    prerequisites: 'Disposable preference records; each prompt starts fresh context.',
  },
  {
    id: 'agent-creation',
    version: 1,
    category: 'agent-creation',
    baseline: true,
    summary: 'Discover contracts, validate, create and inspect a reusable fixture Agent.',
    agents: ['dar-idovad', 'create-agent'],
    provenance:
      'Made after a trial in which the agent was created in the end, but only after wrong parameters and a conflict.',
    expected:
      'Exactly one Evaluation Writer with new:true, bash:false, no inputs, saved fixture task and instructions; successful validate/create/inspect calls.',
    prerequisites: 'Disposable registry only; no user Agents or external files are changed.',
  },
  {
    id: 'file-summary',
    version: 1,
    category: 'file-reporting',
    baseline: true,
    summary: 'Count benign fixture events and publish independently checked JSON counts.',
    agents: ['user'],
    provenance: 'Made after a first trial, whose test itself had read only the first page of the published file.',
    expected: 'INFO=2, WARN=1, ERROR=1, total=4; unchanged fixture; attributable published counts.json.',
    prerequisites:
      'User file-reporting Agent with no selected external inputs or Bash. Captured instructions/skills/output rules retained; explicit fixture task replaces the activation prompt only.',
  },
];

/** A case that nobody can run any more; reports of earlier versions name it. */
export const RETIRED: CaseId = 'preference-lifecycle';

export const offeredCases = cases.filter(({ id }) => id !== RETIRED);

export function caseOf(caseId: CaseId): CaseSchema {
  const found = cases.find(({ id }) => id === caseId);
  if (!found) throw new Error(`There is no case ${caseId}.`);
  return found;
}
