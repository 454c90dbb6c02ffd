import { compareUnits } from '../../../../kernel/collation.js';
import type { StepContext } from '../signals.js';
import { recordsOf, scoreOf, textOf } from '../values.js';

export interface Claim {
  readonly task_id: string;
  readonly claim: string;
  readonly outcome: string;
  readonly score: number;
  readonly justification: string;
}

const byTask = (left: { task_id: string }, right: { task_id: string }) => compareUnits(left.task_id, right.task_id);
const byText = (left: Claim, right: Claim) => compareUnits(left.claim, right.claim);

/** The grades that a task got for each of its claims. */
export function readClaims({ observations }: Pick<StepContext, 'observations'>) {
  const per_task = observations
    .map(({ task: { id: task_id }, feedback: { raw } }) => ({
      task_id,
      claims: recordsOf(raw.per_claim)
        .map(
          ({ claim, outcome, score, justification }): Claim => ({
            task_id,
            claim: textOf(claim),
            outcome: textOf(outcome ?? 'not_fulfilled'),
            score: scoreOf(score),
            justification: textOf(justification),
          }),
        )
        .sort(byText),
    }))
    .sort(byTask);
  const all_claims = per_task
    .flatMap(({ claims }) => claims)
    .sort((left, right) => byTask(left, right) || byText(left, right));
  return { per_task, all_claims, n_claims: all_claims.length };
}
