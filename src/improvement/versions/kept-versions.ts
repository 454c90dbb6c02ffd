import type { AgentChange, BeforeChange, KeptVersions as Keeping, AskingRun as Run } from '../../agents/service.js';
import { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { invalid } from '../../contracts/agents/refusals.js';
import { isVersionedPath } from '../../contracts/agents/resources.js';
import { wayBackSummary } from '../../contracts/improvement/way-back.js';
import { Refusal } from '../../contracts/operation.js';
import { MAX_RESOURCE_BYTES, MAX_RESOURCE_FILES } from '../../formats/agent-resources.js';
import { derivedId } from '../../kernel/derived-id.js';
import { managedPath } from '../../kernel/managed-path.js';
import { Recent } from '../../kernel/recent.js';
import { textFile } from '../../kernel/text-file.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, changesBetween, stateDigest, versionedConfig } from './agent-state.js';
import { type ImprovementServices, type Parts, stateOf } from './parts.js';
import { type Proposal, placeOf } from './proposal.js';
import { isDamaged, ProposalStore } from './proposal-store.js';

const DAY_MS = 24 * 3_600_000;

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

  constructor(services: ImprovementServices) {
    this.#parts = { ...services, proposals: new ProposalStore() };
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

  /** The same for a text that a run is about to replace in its own folder. */
  async beforeOwnChange(
    { id: agentId, cwd, ephemeral }: Pick<AgentContext, 'id' | 'cwd' | 'ephemeral'>,
    { path, text }: { readonly path: string; readonly text: string },
    executionId: string,
  ): Promise<boolean> {
    if (ephemeral) return true;
    const before = await this.before({ agentId, executionId });
    return this.#parts.agents.access(agentId, {}, async (agent) => {
      if (agent.directory !== cwd) return false; // another workspace has been selected
      const current = await textFile(await managedPath(agent.directory, path));
      await before?.(agent, { file: { path, before: current, after: text } });
      return true;
    });
  }

  async #keep(run: Run, by: string, agent: AgentRecordSchema, change: AgentChange): Promise<void> {
    if (change.file?.path === 'AGENTS.md' && change.file.before === null) return; // without them it is no whole agent
    const { current, next } = await this.#states(agent, change);
    const [currentHash, beforeHash] = [stateDigest(current), stateDigest(next)];
    const { id: agentId, improvementHistory: history = [] } = agent;
    const left = this.#left.get(keyOf(run, agent));
    const isOwn = left?.digest === currentHash && !history.some(({ id }) => id === left.id);
    if (isOwn && left.id === undefined) {
      this.#left.set(keyOf(run, agent), { digest: beforeHash, id: undefined });
      return;
    }
    // The same for the same parts of the same version until it was brought back, however often they are changed, and by whom.
    // Other parts have their own: a change that was prepared before can still be on its way to the disk.
    const parts = JSON.stringify(changesBetween(next, current));
    const isItself = run.agentId === agentId;
    const begun = isOwn ? left.id : isItself ? await this.#begunToday(agent, currentHash) : undefined;
    const id = begun ?? derivedId(`${agentId} ${currentHash} ${history.length} ${parts}`);
    const earlier = await this.#find(agent, id);
    const old = begun && earlier ? await new AgentGitRevisions(agent.directory).read(earlier.afterCommit) : current;
    const changes = changesBetween(next, old);
    if (changes.changedFields.length + changes.changedResources.length === 0) return;
    const draft = {
      id,
      agentId,
      summary: wayBackSummary(isItself ? null : by),
      reason: `Kept before a change by execution ${run.executionId}.`,
      createdAt: (begun && earlier?.createdAt) || new Date().toISOString(),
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

  /**
   * What an agent has made of itself needs no way back of its own for a day: nobody has written that by hand, and some change
   * their scripts every few minutes.
   */
  async #begunToday(agent: AgentRecordSchema, currentHash: string): Promise<string | undefined> {
    const proposals = await this.#parts.proposals.list(agent).catch(() => []); // what is wrong is told where the user sees it
    const found = proposals
      .flatMap((proposal) => (isDamaged(proposal) ? [] : [proposal]))
      .find(({ beforeHash, summary }) => beforeHash === currentHash && summary === wayBackSummary(null));
    const isOver =
      !found ||
      Date.now() - Date.parse(found.createdAt) > DAY_MS ||
      agent.improvementHistory?.some(({ id }) => id === found.id);
    return isOver ? undefined : found.id;
  }

  /** The agent as it is, with the file that would be lost, and as it will be. */
  async #states(
    agent: AgentRecordSchema,
    { record, file }: AgentChange,
  ): Promise<{ current: AgentState; next: AgentState }> {
    const { config, resources } = await stateOf(this.#parts, agent);
    if (file?.before?.includes(NO_TEXT) && !resources.has(file.path)) {
      throw invalid(`${file.path} holds more than text, so it cannot be kept. The user replaces it.`);
    }
    const withFile = (text: string | null | undefined): AgentState['resources'] => {
      if (!file || !isVersionedPath(file.path)) return resources;
      const others = [...resources].filter(([path]) => path !== file.path);
      return new Map(text == null ? others : [...others, [file.path, text]]);
    };
    const current = { config, resources: withFile(file?.before) };
    const next = {
      config: record ? versionedConfig(AgentRecordSchema.parse(record)) : config,
      resources: withFile(file?.after),
    };
    for (const state of [current, next]) requireRoom(state);
    return { current, next };
  }

  async #find(agent: AgentRecordSchema, id: string): Promise<Proposal | undefined> {
    return this.#parts.proposals.load(agent, id).catch((error) => {
      if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') return undefined;
      throw error;
    });
  }
}

/** Stands for bytes that are no text. */
const NO_TEXT = '\uFFFD';

const keyOf = ({ executionId }: Run, { directory }: AgentRecordSchema) => `${executionId} ${directory}`;

/** A version that is larger cannot be read again. */
function requireRoom({ resources }: AgentState): void {
  const bytes = [...resources.values()].reduce((sum, text) => sum + Buffer.byteLength(text), 0);
  if (resources.size <= MAX_RESOURCE_FILES && bytes <= MAX_RESOURCE_BYTES) return;
  throw invalid('The Agent has too many resources to keep its present version. The user changes it in its folder.');
}
