import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { AgentChange } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { wayBackSummary } from '../../contracts/improvement/way-back.js';
import { derivedId } from '../../kernel/derived-id.js';
import { sha256 } from '../../kernel/json.js';
import { managedPath } from '../../kernel/managed-path.js';
import { Recent } from '../../kernel/recent.js';
import { readSmallFile } from '../../kernel/small-file.js';
import { textFile } from '../../kernel/text-file.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, changesBetween, stateDigest, versionedConfig } from './agent-state.js';
import { stateAfter, stateBefore } from './changed-state.js';
import type { Parts } from './parts.js';
import { placeOf } from './proposal.js';
import { isDamaged } from './proposal-store.js';

const DAY_MS = 24 * 3_600_000;

/** A way back that grows with each change. */
interface Begun {
  /** Undefined until there is a change. */
  readonly id?: string;
  readonly createdAt: string;
  /** The state to which the way back leads. */
  readonly old: AgentState;
  /** What the agent has made of itself, once all of that is on the disk. */
  readonly left: AgentState;
  /** The run that has changed the agent last. */
  readonly executionId: string;
  /** By file, the digest of what the last change has replaced: until that is on the disk, the file still holds it. */
  readonly replaced: ReadonlyMap<string, string>;
}

/**
 * The ways back from what agents make of themselves. One a day is enough: nobody has written that by hand, and some change
 * their scripts every few minutes, or hundreds of them in a loop.
 */
export class OwnChanges {
  /** The latest ways back, with all texts of their agents: so there are few. */
  readonly #begun = new Recent<string, Begun>(8);

  constructor(private readonly parts: Parts) {}

  async keep(agent: AgentRecordSchema, change: AgentChange, executionId: string): Promise<void> {
    const begun = (await this.#continued(agent, change.file, executionId)) ?? (await this.#begin(agent, change));
    const { old, createdAt } = begun;
    const left = stateAfter(begun.left, change);
    if (isSame(left, begun.left)) return;
    const replaced = new Map(begun.executionId === executionId ? begun.replaced : []);
    if (change.file) replaced.set(change.file.path, sha256(change.file.before ?? ''));
    const changes = changesBetween(left, old);
    const { id: agentId, improvementHistory: history = [] } = agent;
    const id = begun.id ?? derivedId(`${agentId} ${stateDigest(old)} ${history.length} ${JSON.stringify(changes)}`);
    if (!isSame(left, old)) {
      const draft = {
        ...{ id, agentId, createdAt, summary: wayBackSummary(null) },
        reason: `Kept before a change by execution ${executionId}.`,
        ...placeOf(agent),
        baseRevision: change.record?.revision ?? agent.revision,
        ...{ beforeHash: stateDigest(left), afterHash: stateDigest(old), ...changes },
        ...{ trialPrompt: null, trialExecutionIds: [] },
      };
      await this.parts.proposals.keepQuickly(agent, draft, { before: left, after: old }, [...replaced.values()]);
    }
    this.#begun.set(agent.directory, { id, createdAt, old, left, executionId, replaced });
  }

  /** Undefined when somebody else has changed the same files since, or the settings. Looks at no other file: a loop waits. */
  async #continued(
    agent: AgentRecordSchema,
    file: AgentChange['file'],
    executionId: string,
  ): Promise<Begun | undefined> {
    const begun = this.#begun.get(agent.directory);
    if (!begun || agent.harnessResources || isOver(agent, begun)) return undefined;
    const { old, left, replaced } = begun;
    if (!isDeepStrictEqual(versionedConfig(agent), left.config)) return undefined;
    const isOnItsWay = (path: string, text: string) =>
      begun.executionId === executionId && sha256(text) === replaced.get(path);
    for (const path of new Set([...changesBetween(left, old).changedResources, ...(file ? [file.path] : [])])) {
      const text = (path === file?.path ? file.before : await textAt(agent, path)) ?? '';
      if (text !== (left.resources.get(path) ?? '') && !isOnItsWay(path, text)) return undefined;
    }
    return begun;
  }

  async #begin(agent: AgentRecordSchema, change: AgentChange): Promise<Begun> {
    const found = await stateBefore(this.parts, agent, change);
    const hash = stateDigest(found);
    const proposals = await this.parts.proposals.list(agent, true).catch(() => []); // what is wrong is told where the user sees it
    const earlier = proposals
      .flatMap((proposal) => (isDamaged(proposal) ? [] : [proposal]))
      .find(({ beforeHash, summary }) => beforeHash === hash && summary === wayBackSummary(null));
    const begun = {
      createdAt: new Date().toISOString(),
      old: found,
      left: found,
      executionId: '',
      replaced: new Map(),
    };
    if (!earlier || isOver(agent, earlier)) return begun;
    const { id, createdAt, afterCommit } = earlier;
    return { ...begun, id, createdAt, old: await new AgentGitRevisions(agent.directory).read(afterCommit) };
  }
}

/** What stands in one of the agent's files; null when there is none. */
export const textAt = async ({ directory }: AgentRecordSchema, path: string): Promise<string | null> =>
  readSmallFile(join(directory, path))?.toString() ?? textFile(await managedPath(directory, path));

const isSame = (state: AgentState, other: AgentState): boolean => {
  const { changedFields, changedResources } = changesBetween(state, other);
  return changedFields.length + changedResources.length === 0;
};

const isOver = ({ improvementHistory }: AgentRecordSchema, { id, createdAt }: Pick<Begun, 'id' | 'createdAt'>) =>
  Date.now() - Date.parse(createdAt) > DAY_MS || improvementHistory?.some((entry) => entry.id === id);
