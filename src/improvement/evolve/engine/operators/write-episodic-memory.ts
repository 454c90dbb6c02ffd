import { cutText } from '../../../../kernel/text.js';
import { type Changes, type Scope, scopeGrants } from '../scope.js';
import type { StepContext } from '../signals.js';

/** Remembers what was tried. It counts as no change. */
export function writeEpisodicMemory({ observations, signals, workspace }: StepContext, scope: Scope): Changes {
  if (!scopeGrants(scope, 'memory')) return { count: 0, details: {} };
  const scores = new Map(signals.PassFailReader?.per_task?.map(({ task_id, score }) => [task_id, score]));
  for (const { task, trajectory } of observations) {
    workspace.addMemory({
      task_id: task.id,
      cycle: 1,
      score: scores.get(task.id) ?? 0,
      files: [...trajectory.output.matchAll(/^\+\+\+ (?:b\/)?(\S+)/gm)].map(([, path]) => path),
      approach: cutText(trajectory.output.trim().split('\n', 1)[0] ?? '', { units: 200 }),
    });
  }
  return { count: 0, details: {} };
}
