import { compareUnits } from '../../../../kernel/collation.js';
import type { StepContext } from '../signals.js';
import { roundedRate, scoreOf } from '../values.js';

type Evidence = Pick<StepContext, 'observations'>;

export function readOutcomes({ observations }: Evidence) {
  const per_task = observations
    .map(({ task, feedback: { success, score } }) => ({ task_id: task.id, success, score: scoreOf(score) }))
    .sort((left, right) => compareUnits(left.task_id, right.task_id));
  const n_tasks = per_task.length;
  const n_pass = per_task.filter(({ success }) => success).length;
  const sum = per_task.reduce((total, { score }) => total + score, 0);
  return {
    per_task,
    n_tasks,
    n_pass,
    n_fail: n_tasks - n_pass,
    pass_rate: rate(n_pass, n_tasks),
    avg_score: rate(sum, n_tasks),
  };
}

/** Stands in for a judge where there is no verifier. */
export function judgeOutcomes({ observations }: Evidence) {
  const n_tasks = observations.length;
  return { pass_rate: rate(observations.filter(({ feedback }) => feedback.success).length, n_tasks), n_tasks };
}

const rate = (sum: number, count: number): number => (count === 0 ? 0 : roundedRate(sum / count));
