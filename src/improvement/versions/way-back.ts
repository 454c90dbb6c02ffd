import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { wayBackFrom } from '../../contracts/improvement/way-back.js';
import { sha256 } from '../../kernel/json.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, changesBetween, stateDigest } from './agent-state.js';
import { type Parts, stateOf } from './parts.js';
import { type Proposal, placeOf } from './proposal.js';
import { requireConfiguration } from './proposed-state.js';

/**
 * The user may have changed other parts of the agent since the suggestion was prepared, such as its model profile, or an
 * account has come or gone. Then it leads from there to the same new parts, and all else stays.
 */
export async function fromHere(parts: Parts, agent: AgentRecordSchema, proposal: Proposal): Promise<Proposal> {
  const isApplied = agent.improvementHistory?.some(({ id }) => id === proposal.id);
  const isOfOtherDefinition = agent.definitionVersion !== proposal.definitionVersion;
  if (isApplied || (isOfOtherDefinition && !wayBackFrom(proposal.summary))) return proposal;
  const current = await stateOf(parts, agent);
  if (stateDigest(current) === proposal.beforeHash) return proposal;
  const revisions = new AgentGitRevisions(agent.directory);
  const { beforeCommit, afterCommit, storage: _, ...draft } = proposal;
  const after = withParts(current, await revisions.read(afterCommit), proposal);
  const replaced = await parts.proposals.replaced(agent, proposal.id);
  if (!isLeft(current, await revisions.read(beforeCommit), after, replaced)) return proposal; // somebody has changed these, too
  requireConfiguration(agent, after.config);
  const now = { ...placeOf(agent), beforeHash: stateDigest(current), afterHash: stateDigest(after) };
  return parts.proposals.keep(agent, { ...draft, ...now }, { before: current, after }, proposal);
}

/** The agent as it was before the change, but for what the user has changed elsewhere since. Undefined when they changed the same parts. */
export async function withoutChange(
  parts: Parts,
  agent: AgentRecordSchema,
  proposal: Proposal,
): Promise<AgentState | undefined> {
  const revisions = new AgentGitRevisions(agent.directory);
  const current = await stateOf(parts, agent);
  if (!hasParts(current, await revisions.read(proposal.afterCommit), proposal)) return undefined;
  return withParts(current, await revisions.read(proposal.beforeCommit), proposal);
}

type Changed = Pick<Proposal, 'changedFields' | 'changedResources'>;

/** Whether the parts that the proposal changes are the same in both. */
function hasParts(state: AgentState, other: AgentState, proposal: Changed): boolean {
  const { changedFields, changedResources } = changesBetween(state, withParts(state, other, proposal));
  return changedFields.length + changedResources.length === 0;
}

/** `hasParts`, but for what already is as it will be, or what a run that was killed has not replaced any more. */
function isLeft(state: AgentState, before: AgentState, after: AgentState, replaced: readonly string[]): boolean {
  const open = changesBetween(state, after);
  const isReplaced = (path: string) => replaced.includes(sha256(state.resources.get(path) ?? ''));
  const changedResources = open.changedResources.filter((path) => !isReplaced(path));
  return hasParts(state, before, { ...open, changedResources });
}

/** The state with the parts that the proposal changes as they are in the other one. */
export function withParts(
  { config, resources }: AgentState,
  other: AgentState,
  { changedFields, changedResources }: Changed,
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
