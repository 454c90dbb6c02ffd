import { randomUUID } from 'node:crypto';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { conflict } from '../../contracts/agents/refusals.js';
import type { ImprovementRestoreSchema } from '../../contracts/improvement/improvement.js';
import { Refusal } from '../../contracts/operation.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, changeLines, changesBetween, stateDigest, versionedConfig } from './agent-state.js';
import { changedAgent } from './changed-agent.js';
import { baseStateOf, isVersion, type Parts, stateOf } from './parts.js';
import { requireConfiguration } from './proposed-state.js';
import { activate, changeRef, sameResources } from './version-change.js';

export interface Restored {
  agentId: string;
  revision: number;
  commit: string;
  restoredCommit: string;
}

/** Makes any version that the agent has ever had its newest one. */
export function restoreVersion(parts: Parts, request: ImprovementRestoreSchema): Promise<Restored> {
  const { agentId, expectedRevision, commit: restoredCommit, reason } = request;
  return parts.agents.access(agentId, { expectedRevision }, async (agent, save) => {
    parts.marks.admit('restoration', agentId);
    const head = agent.harnessCommit;
    const revisions = new AgentGitRevisions(agent.directory);
    if (head === undefined || !(await revisions.contains(head, restoredCommit))) {
      throw conflict("Choose a commit from this Agent's applied history.");
    }
    const current = await stateOf(parts, agent);
    if (!(await isVersion(parts, agent, head))) {
      throw conflict('Agent changed outside its committed version. Reconcile edits before restoring.');
    }
    const desired = await revisions.read(restoredCommit);
    requireConfiguration(agent, desired.config);
    requireSameIdentity(agent, desired);
    if (stateDigest(current) === stateDigest(desired)) throw conflict('This version is already active.');
    const message = [
      `Restore Agent version ${restoredCommit}`,
      '',
      `Reason: ${reason}`,
      '',
      ...changeLines(changesBetween(current, desired)),
      `Previous version: ${head}`,
    ].join('\n');
    const commit = await revisions.write(desired, message, head, changeRef(agent));
    const applied = agent.improvementHistory?.findLast(
      (entry) => entry.action === 'apply' && entry.commit === restoredCommit,
    );
    const next = changedAgent(agent, desired, {
      id: applied?.id ?? randomUUID(),
      action: applied ? 'apply' : 'restore',
      commit,
      activeId: applied?.id ?? null,
      usesFolder: sameResources(await baseStateOf(parts, agent), desired),
    });
    const { revision } = await activate(parts, next, save);
    return { agentId, revision, commit, restoredCommit };
  });
}

/** Of an agent that comes with the application, earlier versions of it may only differ in the model and the texts. */
function requireSameIdentity(agent: AgentRecordSchema, { config }: AgentState): void {
  if (agent.ownership !== 'system') return;
  const ofRecord = versionedConfig(agent);
  const names = new Set([...Object.keys(ofRecord), ...Object.keys(config)]);
  names.delete('tier');
  for (const name of names) {
    if (JSON.stringify(ofRecord[name] ?? null) === JSON.stringify(config[name] ?? null)) continue;
    throw new Refusal(
      'AGENT_PROTECTED',
      'Historical system permissions or identity differ from the shipped definition.',
    );
  }
}
