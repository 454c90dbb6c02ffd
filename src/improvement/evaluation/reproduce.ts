import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { isCodemodeEnabled } from '../../contracts/agents/agent-configuration.js';
import { atomicFile } from '../../kernel/atomic-file.js';
import { confinedPath } from '../../kernel/managed-path.js';
import { cutText } from '../../kernel/text.js';
import type { Copy } from './copy.js';
import type { TriedAgent } from './evaluation-plans.js';
import { Blocked } from './trial.js';

const MAX_INSTRUCTIONS = 4_000;

/** Gives the same agent in the copy, without anything that the copy doesn't have. */
export async function reproduce({ services }: Copy, tried: TriedAgent): Promise<AgentRecordSchema> {
  refuseUnsupported(tried.agent);
  return (tried.agent.ownership === 'system' ? adopt : clone)(services.agents, tried);
}

function refuseUnsupported({ resourceSelection }: AgentRecordSchema): void {
  const { plugins = [], skills = [], connections = [] } = resourceSelection ?? {};
  if (plugins.length > 0) throw new Blocked('EVALUATION_UNSUPPORTED_PLUGINS');
  if (skills.length > 0) throw new Blocked('EVALUATION_UNSUPPORTED_LIBRARY_SKILLS');
  if (connections.length > 0) throw new Blocked('EVALUATION_UNSUPPORTED_CONNECTIONS');
}

type Agents = Copy['services']['agents'];

/** An agent that comes with the application is there already: only what was made of it is missing. */
async function adopt(agents: Agents, { agent: source }: TriedAgent): Promise<AgentRecordSchema> {
  const { resourceSelection, harnessResources } = source;
  const { revision: expectedRevision } = await agents.get(source.id);
  return agents.access(source.id, { expectedRevision }, (agent, commit) =>
    commit({
      ...agent,
      ...(resourceSelection && { resourceSelection }),
      ...(harnessResources && { harnessResources }),
    }),
  );
}

async function clone(agents: Agents, { agent: source, resources }: TriedAgent): Promise<AgentRecordSchema> {
  const { name, purpose, tier, new: isNew, bash, resourceSelection, bundledSkills, defaultTask, outputRules } = source;
  const agent = await agents.create(
    {
      name,
      purpose,
      tier,
      new: isNew,
      bash,
      resourceSelection,
      bundledSkills,
      defaultTask,
      outputRules,
      codemode: isCodemodeEnabled(source),
      inputs: [],
      instructions: cutText(resources.get('AGENTS.md') ?? '', { units: MAX_INSTRUCTIONS }),
    },
    'evaluation-clone',
  );
  const refusal = () => new Error('The copy has something else in the place of this file.');
  for (const [path, text] of resources) {
    await atomicFile(await confinedPath(agent.directory, path.split('/'), true, refusal), text);
  }
  return agent;
}
