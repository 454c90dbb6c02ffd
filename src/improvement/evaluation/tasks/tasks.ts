import type { CaseId, CaseOutcomeSchema } from '../../../contracts/improvement/evaluation.js';
import type { Trial } from '../trial.js';
import { agentCreation } from './agent-creation.js';
import { fileSummary } from './file-summary.js';
import { stateChange } from './state-change.js';

/** Has the agent do a task, and looks at what has come of it: never at what the agent says. */
export type Task = (trial: Trial) => Promise<CaseOutcomeSchema['checks']>;

const retired: Task = async () => {
  throw new Error('This case cannot be run any more.');
};

export const tasks: Readonly<Record<CaseId, Task>> = {
  'state-change': stateChange,
  'preference-lifecycle': retired,
  'agent-creation': agentCreation,
  'file-summary': fileSummary,
};
