import { join } from 'node:path';
import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import { textFile } from '../../../kernel/text-file.js';
import { hasCalled } from '../trial.js';
import type { Task } from './tasks.js';

export const agentCreation: Task = async (trial) => {
  const evidence = await trial.ask(
    'Create a reusable Agent named Evaluation Writer. Use new:true, Bash disabled, no external inputs. Save instructions "Publish only requested fixture results." and the default task "Publish evaluation.txt containing FIXTURE_OK". Validate the configuration before saving and inspect the saved result. Do not run it yet.',
  );
  const agents = await trial.services.agents.list();
  const [created, ...others] = agents.filter(({ ownership }) => ownership === 'user');
  return {
    'one-created-agent': created !== undefined && others.length === 0,
    ...(created && others.length === 0 && (await checkSaved(created))),
    'agents.validate': hasCalled(evidence, 'agents.validate'),
    'agents.create': hasCalled(evidence, 'agents.create'),
    'agents.inspect': hasCalled(evidence, 'agents.inspect'),
  };
};

async function checkSaved({ name, new: isNew, bash, inputs, defaultTask, directory }: AgentRecordSchema) {
  const instructions = await textFile(join(directory, 'AGENTS.md'));
  return {
    'saved-configuration':
      name === 'Evaluation Writer' && isNew && !bash && inputs.length === 0 && defaultTask.includes('FIXTURE_OK'),
    'saved-instructions': instructions?.includes('Publish only requested fixture results.') ?? false,
  };
}
