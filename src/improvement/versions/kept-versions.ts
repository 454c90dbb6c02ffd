import type { AgentChange, BeforeChange, KeptVersions as Keeping, AskingRun as Run } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { wayBackSummary } from '../../contracts/improvement/way-back.js';
import { Refusal } from '../../contracts/operation.js';
import { derivedId } from '../../kernel/derived-id.js';
import { Recent } from '../../kernel/recent.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { changesBetween, stateDigest } from './agent-state.js';
import { stateAfter, stateBefore } from './changed-state.js';
import { OwnChanges, textAt } from './own-changes.js';
import { type ImprovementServices, type Parts, stateOf } from './parts.js';
import { type Proposal, placeOf } from './proposal.js';
import { ProposalStore } from './proposal-store.js';

/** How a run has left an agent. */
interface Left {
  readonly digest: string;
  /** The suggestion that leads back to what the agent was before that run; none for an agent that the run has made. */
  readonly id: string | undefined;
}

/**
 * Before an agent changes another one, or itself, the way back is prepared: a suggestion of which the user reads both
 * versions, and which brings back the old one once it is applied. One for all that a run does with an agent.
 */
export class KeptVersions implements Keeping {
  readonly #parts: Parts;
  readonly #left = new Recent<string, Left>(1_000);
  readonly #own: OwnChanges;

  constructor(services: ImprovementServices) {
    this.#parts = { ...services, proposals: new ProposalStore() };
    this.#own = new OwnChanges(this.#parts);
  }

  async before(run: Run | undefined): Promise<BeforeChange | undefined> {
    if (!run) return undefined;
    const { name } = await this.#parts.agents.get(run.agentId);
    return (agent, change) => this.#keep(run, name, agent, change);
  }

  noteMade(run: Run, agentId: string): Promise<void> {
    return this.#parts.agents.access(agentId, {}, async (agent) => {
      this.#left.set(keyOf(run, agent), { digest: stateDigest(await stateOf(this.#parts, agent)), id: undefined });
    });
  }

  /** Prepares the way back when a run is about to replace a text in its agent's own folder. */
  async beforeOwnChange(
    { id: agentId, cwd, ephemeral }: Pick<AgentContext, 'id' | 'cwd' | 'ephemeral'>,
    { path, text }: { readonly path: string; readonly text: string },
    executionId: string,
  ): Promise<boolean> {
    if (ephemeral) return true;
    return this.#parts.agents.access(agentId, {}, async (agent) => {
      if (agent.directory !== cwd) return false; // another workspace has been selected
      const file = { path, before: await textAt(agent, path), after: text };
      await this.#keep({ agentId, executionId }, agent.name, agent, { file });
      return true;
    });
  }

  async #keep(run: Run, by: string, agent: AgentRecordSchema, change: AgentChange): Promise<void> {
    if (change.file?.path === 'AGENTS.md' && change.file.before === null) return; // without them it is no whole agent
    if (run.agentId === agent.id) return this.#own.keep(agent, change, run.executionId);
    const current = await stateBefore(this.#parts, agent, change);
    const next = stateAfter(current, change);
    const [currentHash, beforeHash] = [stateDigest(current), stateDigest(next)];
    const { id: agentId, improvementHistory: history = [] } = agent;
    const left = this.#left.get(keyOf(run, agent));
    const isOwn = left?.digest === currentHash && !history.some(({ id }) => id === left.id);
    if (isOwn && left.id === undefined) {
      this.#left.set(keyOf(run, agent), { digest: beforeHash, id: undefined });
      return;
    }
    // Equal for the same parts of the same version until it was brought back, however often they are changed, and by
    // whom. Other parts have their own: a change that was prepared before can still be on its way to the disk.
    const parts = JSON.stringify(changesBetween(next, current));
    const id = (isOwn && left.id) || derivedId(`${agentId} ${currentHash} ${history.length} ${parts}`);
    const earlier = await this.#find(agent, id);
    const old = isOwn && earlier ? await new AgentGitRevisions(agent.directory).read(earlier.afterCommit) : current;
    const changes = changesBetween(next, old);
    if (changes.changedFields.length + changes.changedResources.length === 0) return;
    const draft = {
      id,
      agentId,
      summary: wayBackSummary(by),
      reason: `Kept before a change by execution ${run.executionId}.`,
      createdAt: (isOwn && earlier?.createdAt) || new Date().toISOString(),
      ...placeOf(agent),
      baseRevision: change.record?.revision ?? agent.revision,
      beforeHash,
      afterHash: stateDigest(old),
      ...changes,
      trialPrompt: null,
      trialExecutionIds: [],
    };
    await this.#parts.proposals.keep(agent, draft, { before: next, after: old }, earlier);
    this.#left.set(keyOf(run, agent), { digest: beforeHash, id });
  }

  async #find(agent: AgentRecordSchema, id: string): Promise<Proposal | undefined> {
    return this.#parts.proposals.load(agent, id, true).catch((error) => {
      if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') return undefined;
      throw error;
    });
  }
}

const keyOf = ({ executionId }: Run, { directory }: AgentRecordSchema) => `${executionId} ${directory}`;
