import { builtinResources } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { Refusal } from '../../contracts/operation.js';
import type { ImprovableAgents } from '../improvable-agents.js';
import { stateDigest } from '../versions/agent-state.js';
import { assertSource, type ImprovementSource } from '../versions/improvement-source.js';
import { InMemoryAgentWorkspace } from './engine/agent-workspace.js';
import type { EvolveSkill } from './high-profile.js';

/** An agent that is to improve, as it was when the work began. */
export interface Subject {
  readonly agent: AgentRecordSchema;
  readonly source: ImprovementSource;
  readonly workspace: InMemoryAgentWorkspace;
  readonly skills: readonly EvolveSkill[];
  /** The instructions that come with the agent, or else its own. */
  readonly seedPrompt: string;
}

const MAX_EDITABLE_CHARS = 64_000;

export async function readSubject(
  agents: Pick<ImprovableAgents, 'read'>,
  { agentId, expectedRevision }: { readonly agentId: string; readonly expectedRevision?: number | undefined },
  signal: AbortSignal,
): Promise<Subject> {
  const { agent, state } = await agents.read(agentId, expectedRevision);
  const source = { directory: agent.directory, fingerprint: stateDigest(state), signal };
  assertSource(agent, source);

  const workspace = InMemoryAgentWorkspace.fromAgentResources(state.resources);
  const shipped = InMemoryAgentWorkspace.fromAgentResources(builtinResources(agentId) ?? new Map());
  const shippedSkills = new Set(shipped.listSkills().map(({ name }) => name));
  const skills = workspace.listSkills().map(({ name, description }) => ({
    name,
    description,
    content: workspace.readSkill(name),
    protected: shippedSkills.has(name),
  }));
  return { agent, source, workspace, skills, seedPrompt: shipped.readPrompt() || workspace.readPrompt() };
}

/** What does not fit is refused before a model is asked: nobody wants a part of the agent improved. */
export function requireReadable({ workspace, skills }: Subject): void {
  const editable = skills.filter((skill) => !skill.protected).map(({ content }) => content);
  const length = [workspace.readPrompt(), ...editable].reduce((total, text) => total + text.length, 0);
  if (length <= MAX_EDITABLE_CHARS) return;
  throw new Refusal(
    'AGENT_INVALID',
    'Agent instructions and editable skills exceed the 64,000-character improvement limit. Reduce the scope before retrying; no content was truncated.',
  );
}
