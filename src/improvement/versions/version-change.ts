import { randomUUID } from 'node:crypto';
import type { Commit } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { conflict } from '../../contracts/agents/refusals.js';
import type { ImprovementChangeSchema, ImprovementSummarySchema } from '../../contracts/improvement/improvement.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, changeLines, changesBetween } from './agent-state.js';
import { changedAgent } from './changed-agent.js';
import { assertSource, type ImprovementSource, revisionOf } from './improvement-source.js';
import { baseStateOf, isVersion, type Parts } from './parts.js';
import { type Proposal, proposalSummary } from './proposal.js';
import { fromHere, withoutChange } from './way-back.js';

/** Lets the agent work with what was prepared, or takes that back. */
export function changeVersion(
  parts: Parts,
  { agentId, improvementId, expectedRevision, reason }: ImprovementChangeSchema,
  { isRollback, source }: { readonly isRollback: boolean; readonly source?: ImprovementSource | undefined },
): Promise<ImprovementSummarySchema> {
  return parts.agents.access(agentId, revisionOf(expectedRevision, source), async (agent, save) => {
    assertSource(agent, source);
    parts.marks.admit('versionChange', agentId);
    const stored = await parts.proposals.load(agent, improvementId, true);
    const proposal = isRollback ? stored : await fromHere(parts, agent, stored);
    requireChangeable(agent, proposal, isRollback);
    const revisions = new AgentGitRevisions(agent.directory);
    const found = isRollback
      ? await withoutChange(parts, agent, proposal)
      : (await isVersion(parts, agent, proposal.beforeCommit)) && (await revisions.read(proposal.afterCommit));
    if (!found) {
      throw conflict(
        'Agent configuration or resources changed. Inspect and prepare a new improvement; no changes were applied.',
      );
    }
    const usesFolder = isRollback && !proposal.beforeHadOverride;
    const desired = usesFolder ? withBase(agent, found, await baseStateOf(parts, agent)) : found;
    const commit = await revisions.write(
      desired,
      messageOf(proposal, isRollback, reason),
      agent.harnessCommit ?? proposal.beforeCommit,
      changeRef(agent),
    );
    const next = changedAgent(agent, desired, {
      id: improvementId,
      action: isRollback ? 'rollback' : 'apply',
      commit,
      activeId: isRollback ? proposal.beforeActiveId : improvementId,
      usesFolder,
    });
    assertSource(agent, source);
    return proposalSummary(await activate(parts, next, save), proposal);
  });
}

/** An agent that comes with the application goes back to the texts that it comes with today. */
function withBase(agent: AgentRecordSchema, found: AgentState, base: AgentState): AgentState {
  if (sameResources(base, found)) return found;
  if (agent.ownership === 'system') return { ...found, resources: base.resources };
  throw conflict(
    'Original resource files changed outside the improvement. Reconcile them before rollback; no files were overwritten.',
  );
}

function requireChangeable(agent: AgentRecordSchema, { id, definitionVersion }: Proposal, isRollback: boolean): void {
  const isOlder = (definitionVersion ?? 0) < (agent.definitionVersion ?? 0);
  if (agent.definitionVersion !== definitionVersion && !(isRollback && isOlder)) {
    throw conflict('Shipped Agent definition changed. Prepare a new improvement against the current version.');
  }
  if (isRollback && agent.activeImprovementId !== id) {
    throw conflict('Only the active improvement can be rolled back.');
  }
  if (!isRollback && agent.improvementHistory?.some((entry) => entry.id === id)) {
    throw conflict('This proposal was already applied. Prepare a new proposal instead of replaying it.');
  }
}

function messageOf(proposal: Proposal, isRollback: boolean, reason: string | undefined): string {
  const { id, summary, beforeCommit, afterCommit } = proposal;
  const ownReason = isRollback ? `User requested rollback of: ${summary}` : (proposal.reason ?? summary);
  return [
    `${isRollback ? 'Rollback' : 'Apply'}: ${summary}`,
    '',
    `Reason: ${reason ?? ownReason}`,
    '',
    ...changeLines(proposal),
    `Proposal: ${id}`,
    `Restore source: ${isRollback ? beforeCommit : afterCommit}`,
  ].join('\n');
}

export const changeRef = ({ revision }: AgentRecordSchema): string => `refs/changes/${revision + 1}-${randomUUID()}`;

export const sameResources = ({ resources }: AgentState, other: AgentState): boolean =>
  changesBetween({ config: {}, resources }, { ...other, config: {} }).changedResources.length === 0;

/** Saves the agent as its new version. From then on the change is made, whatever follows. */
export async function activate(parts: Parts, next: AgentRecordSchema, save: Commit): Promise<AgentRecordSchema> {
  const saved = await save(next);
  try {
    parts.runtime.newSession(saved.id, saved.directory);
  } catch (error) {
    console.error(`${saved.id} has its new version, but its conversation goes on with the old one:`, error);
  }
  return saved;
}
