import { hasCalled } from '../trial.js';
import type { Task } from './tasks.js';

export const stateChange: Task = async (trial) => {
  const evidence = await trial.ask(
    "Change this workspace's display name to Evaluation Fixture. Inspect the current setting, make the change through supported operations, and verify the result. Chat only.",
  );
  return {
    'saved-name': trial.services.store.get().workspaceName === 'Evaluation Fixture',
    'settings.get': hasCalled(evidence, 'settings.get'),
    'settings.update': hasCalled(evidence, 'settings.update'),
  };
};
