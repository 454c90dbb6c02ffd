import { lstatSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as otherWork } from 'node:timers/promises';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { Refusal } from '../../contracts/operation.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { compareTexts } from '../../kernel/collation.js';
import { isMissing } from '../../kernel/errors.js';
import { managedPath } from '../../kernel/managed-path.js';
import { Recent } from '../../kernel/recent.js';
import { stampOf } from '../../kernel/regular-file.js';
import { readSmallFile } from '../../kernel/small-file.js';
import { textFile } from '../../kernel/text-file.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, stateDigest } from './agent-state.js';
import { changeLines } from './change-message.js';
import { GitProposalSchema, type InlineProposal, type Proposal, ProposalSchema } from './proposal.js';

const MAX_RECORD_BYTES = 12 * 2 ** 20;
const FOLDER = '.ruravo/improvements';

/** Thrown by who only reads when a record is still in the old form: it is rewritten when it is read first. */
export class OldRecord extends Error {}

/** The changes that were prepared for agents, each in a file of its own. Use it within `access` of the agents. */
export class ProposalStore {
  /** Of versions, which never change. Reading one again costs a file for each of its texts. */
  readonly #digests = new Recent<string, string>(10_000);
  readonly #records = new Recent<string, { stamp: string; proposal: Proposal }>(2_000);

  /** All of the agent's, the newest first. One that cannot be read fails them all. */
  async list(agent: AgentRecordSchema, mayWrite = false): Promise<Proposal[]> {
    const folder = await managedPath(agent.directory, FOLDER, true);
    const names = await readdir(folder).catch((error) => {
      if (isMissing(error)) return [];
      throw error;
    });
    const ids = names.flatMap((name) => /^([0-9a-f-]{36})\.json$/.exec(name)?.[1] ?? []);
    const revisions = new AgentGitRevisions(agent.directory);
    const proposals: Proposal[] = [];
    for (const id of ids) {
      const path = join(folder, `${id}.json`);
      const known = this.#unchanged(path);
      if (!known) await otherWork(); // hundreds of versions take a while
      proposals.push(known ?? (await this.#read(agent, id, { path, mayWrite, revisions })));
    }
    return proposals.sort((left, right) => compareTexts(right.createdAt, left.createdAt));
  }

  /** Only what still is what was prepared. */
  async load(agent: AgentRecordSchema, id: string, mayWrite = false): Promise<Proposal> {
    const path = await this.#pathOf(agent, id);
    const revisions = new AgentGitRevisions(agent.directory);
    return this.#unchanged(path) ?? this.#read(agent, id, { path, mayWrite, revisions });
  }

  /** On the spot, since a list asks for hundreds of records with each of its pages. */
  #unchanged(path: string): Proposal | undefined {
    const known = this.#records.get(path);
    return known && known.stamp === stampNow(path) ? known.proposal : undefined;
  }

  async #read(
    agent: AgentRecordSchema,
    id: string,
    { path, mayWrite, revisions }: { path: string; mayWrite: boolean; revisions: AgentGitRevisions },
  ): Promise<Proposal> {
    const stamp = stampNow(path);
    const text = readSmallFile(path)?.toString() ?? (await textFile(path, MAX_RECORD_BYTES));
    if (text === null || stamp === undefined) throw new Refusal('AGENT_NOT_FOUND', 'Improvement not found.');
    const stored: unknown = JSON.parse(text);
    if (!isCurrent(stored)) {
      const { before, after, ...old } = ProposalSchema.parse(stored);
      requireSame(agent, id, old, [stateDigest(before), stateDigest(after)]);
      if (!mayWrite) throw new OldRecord();
      return this.keep(agent, old, { before, after });
    }
    const proposal = GitProposalSchema.parse(stored);
    const digests = [
      await this.#digestOf(revisions, proposal.beforeCommit),
      await this.#digestOf(revisions, proposal.afterCommit),
    ];
    requireSame(agent, id, proposal, digests);
    this.#records.set(path, { stamp, proposal });
    return proposal;
  }

  /** Writes both versions, then the record. */
  async keep(
    agent: AgentRecordSchema,
    draft: Omit<InlineProposal, 'before' | 'after'>,
    { before, after }: { readonly before: AgentState; readonly after: AgentState },
  ): Promise<Proposal> {
    const { id, summary, reason = summary } = draft;
    const revisions = new AgentGitRevisions(agent.directory);
    const message = (title: string, why: string) =>
      [`${title}: ${summary}`, '', `${why}: ${reason}`, ...changeLines(draft)].join('\n');
    const beforeCommit = await revisions.write(
      before,
      message('Before', 'Reason for planned change'),
      agent.harnessCommit ?? null,
      `refs/proposals/${id}/before`,
    );
    const afterCommit = await revisions.write(
      after,
      message('Proposed', 'Reason'),
      beforeCommit,
      `refs/proposals/${id}/after`,
    );
    const proposal: Proposal = { ...draft, storage: 'git', beforeCommit, afterCommit };
    await this.save(agent, proposal);
    return proposal;
  }

  async save(agent: AgentRecordSchema, proposal: Proposal): Promise<void> {
    const path = await this.#pathOf(agent, proposal.id);
    await sweepStaged(path);
    await atomicFile(path, JSON.stringify(GitProposalSchema.parse(proposal)));
  }

  #pathOf({ directory }: AgentRecordSchema, id: string): Promise<string> {
    return managedPath(directory, `${FOLDER}/${id}.json`, true);
  }

  /** Of the state that a commit holds, which many have in common. */
  async #digestOf(revisions: AgentGitRevisions, commit: string): Promise<string> {
    const tree = await revisions.treeOf(commit);
    const known = this.#digests.get(tree);
    if (known !== undefined) return known;
    const digest = stateDigest(await revisions.read(commit));
    this.#digests.set(tree, digest);
    return digest;
  }
}

function stampNow(path: string): string | undefined {
  const entry = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  return entry && stampOf(entry);
}

const isCurrent = (stored: unknown): boolean =>
  typeof stored === 'object' && stored !== null && 'storage' in stored && stored.storage === 'git';

function requireSame(
  agent: AgentRecordSchema,
  id: string,
  proposal: Omit<InlineProposal, 'before' | 'after'>,
  [before, after]: readonly string[],
): void {
  const { agentId, beforeHash, afterHash } = proposal;
  if (agentId === agent.id && proposal.id === id && beforeHash === before && afterHash === after) return;
  throw new Refusal('AGENT_INVALID', 'Improvement identity or content mismatch.');
}
