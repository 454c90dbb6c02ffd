import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { wayBackFrom } from '../../contracts/improvement/way-back.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, changesBetween, stateDigest } from './agent-state.js';
import { type Parts, stateOf } from './parts.js';
import { type Proposal, placeOf } from './proposal.js';
import { requireConfiguration } from './proposed-state.js';

/**
 * The user may have changed other parts of the agent since the way back was prepared, or an account has come or gone. Then it
 * leads from there to the same old parts, and all else stays. Any other suggestion is given as it is.
 */
export async function fromHere(parts: Parts, agent: AgentRecordSchema, proposal: Proposal): Promise<Proposal> {
  const isApplied = agent.improvementHistory?.some(({ id }) => id === proposal.id);
  if (!wayBackFrom(proposal.summary) || isApplied) return proposal;
  const current = await stateOf(parts, agent);
  if (stateDigest(current) === proposal.beforeHash) return proposal;
  const revisions = new AgentGitRevisions(agent.directory);
  const { beforeCommit, afterCommit, storage: _, ...draft } = proposal;
  const parted = changesBetween(current, withParts(current, await revisions.read(beforeCommit), proposal));
  if (parted.changedFields.length + parted.changedResources.length > 0) return proposal; // somebody has changed these, too
  const after = withParts(current, await revisions.read(afterCommit), proposal);
  requireConfiguration(agent, after.config);
  const now = { ...placeOf(agent), beforeHash: stateDigest(current), afterHash: stateDigest(after) };
  return parts.proposals.keep(agent, { ...draft, ...now }, { before: current, after }, afterCommit);
}

/** The state with the parts that the proposal changes as they are in the other one. */
function withParts(
  { config, resources }: AgentState,
  other: AgentState,
  { changedFields, changedResources }: Pick<Proposal, 'changedFields' | 'changedResources'>,
): AgentState {
  const fields = Object.entries({
    ...config,
    ...Object.fromEntries(changedFields.map((field) => [field, other.config[field]])),
  });
  const texts = new Map(resources);
  for (const path of changedResources) {
    const text = other.resources.get(path);
    if (text === undefined) texts.delete(path);
    else texts.set(path, text);
  }
  return { config: Object.fromEntries(fields.filter(([, value]) => value !== undefined)), resources: texts };
}
