import { randomUUID } from 'node:crypto';
import { conflict } from '../../contracts/agents/refusals.js';
import type { ImprovementRestoreSchema } from '../../contracts/improvement/improvement.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { changeLines, changesBetween, stateDigest } from './agent-state.js';
import { changedAgent } from './changed-agent.js';
import { baseStateOf, type Parts, stateOf } from './parts.js';
import { requireConfiguration } from './proposed-state.js';
import { activate, changeRef, sameResources } from './version-change.js';
import { withParts } from './way-back.js';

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
    const newest = await revisions.read(head);
    const isBuiltIn = agent.ownership === 'system';
    if (!sameResources(current, newest) && !(isBuiltIn && !agent.harnessResources)) {
      throw conflict('Agent changed outside its committed version. Reconcile edits before restoring.');
    }
    const base = await baseStateOf(parts, agent);
    // As it came with the application: of that, the texts of today.
    const isShipped = isBuiltIn && (await revisions.history(restoredCommit)).parent === null;
    const { config, resources } = await revisions.read(restoredCommit);
    const stored = { config, resources: isShipped ? base.resources : resources };
    // What the user has chosen since the newest version stays, and what comes with the application but for the model.
    const { changedFields: chosen } = changesBetween(newest, current);
    const fixed = isBuiltIn ? changesBetween(stored, current).changedFields.filter((field) => field !== 'tier') : [];
    const desired = withParts(stored, current, { changedFields: [...chosen, ...fixed], changedResources: [] });
    requireConfiguration(agent, desired.config);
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
      usesFolder: sameResources(base, desired),
    });
    const { revision } = await activate(parts, next, save);
    return { agentId, revision, commit, restoredCommit };
  });
}
