import { constants, lstatSync } from 'node:fs';
import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as otherWork } from 'node:timers/promises';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { isRecord } from '../../contracts/json.js';
import { Refusal } from '../../contracts/operation.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { compareTexts } from '../../kernel/collation.js';
import { isDiskRefusal, isMissing } from '../../kernel/errors.js';
import { StoredFileError } from '../../kernel/json-store.js';
import { managedPath } from '../../kernel/managed-path.js';
import { Recent } from '../../kernel/recent.js';
import { stampOf } from '../../kernel/regular-file.js';
import { readSmallFile } from '../../kernel/small-file.js';
import { textFile } from '../../kernel/text-file.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, changeLines, stateDigest } from './agent-state.js';
import { GitProposalSchema, type InlineProposal, type Proposal, ProposalSchema } from './proposal.js';
import { ProvenVersions } from './proven-versions.js';

const MAX_RECORD_BYTES = 12 * 2 ** 20;
/** Writing more takes as long as the commits. */
const MAX_QUICK_UNITS = 2 ** 20;
const FOLDER = '.ruravo/improvements';
/** A file that is emptied first takes as long as one that is flushed. */
const WRITE_OVER = constants.O_CREAT | constants.O_WRONLY;
/** How long an edit by hand, which leaves the folder as it is, may stay unseen. */
const FRESH_MS = 1_000;

interface Listing {
  /** The stamp of the folder, before it was read. */
  readonly stamp: string | undefined;
  until: number;
  readonly proposals: Promise<Listed>;
}

/** What is damaged stands behind all others, with the name of its file. */
type Listed = readonly (Proposal | StoredFileError)[];

/** Thrown by who only reads when a record holds its versions itself: it is rewritten when it is read first. */
export class InlineRecord extends Error {}

/**
 * The changes that were prepared for agents, each in a file of its own. Write within `access` of the agents; who reads
 * finds whole files at any time.
 */
export class ProposalStore {
  readonly #records = new Recent<string, { stamp: string; proposal: Proposal }>(2_000);
  /** A reader comes back for each entry of a list, which may have thousands, and for many of them at once. */
  readonly #lists = new Recent<string, Listing>(16);

  /** All changes that were prepared for the agent, the newest first. */
  async list(agent: AgentRecordSchema, mayWrite = false): Promise<Listed> {
    const folder = await managedPath(agent.directory, FOLDER);
    const stamp = stampNow(folder);
    const last = this.#lists.get(folder);
    if (!mayWrite && last && last.stamp === stamp && performance.now() < last.until) return last.proposals;
    const proposals = this.#listAnew(agent, folder, mayWrite);
    const listing: Listing = { stamp, until: Number.POSITIVE_INFINITY, proposals };
    this.#lists.set(folder, listing);
    const isGood = await proposals.then(
      (all) => !all.some(isDamaged),
      () => false,
    );
    listing.until = isGood ? performance.now() + FRESH_MS : 0; // somebody may mend it at once
    return proposals;
  }

  async #listAnew(agent: AgentRecordSchema, folder: string, mayWrite: boolean): Promise<Listed> {
    const names = await readdir(folder).catch((error) => {
      if (isMissing(error)) return [];
      throw error;
    });
    const ids = names.flatMap((name) => /^([0-9a-f-]{36})\.json$/.exec(name)?.[1] ?? []);
    const versions = new ProvenVersions(agent.directory);
    const proposals: Proposal[] = [];
    const damaged: StoredFileError[] = [];
    for (const id of ids) {
      const path = join(folder, `${id}.json`);
      const known = this.#unchanged(path);
      if (!known) await otherWork(); // hundreds of versions take a while
      const found =
        known ?? (await this.#read(agent, id, { path, mayWrite, versions }).catch((error) => damage(path, error)));
      if (isDamaged(found)) damaged.push(found);
      else proposals.push(found);
    }
    return [...proposals.sort((left, right) => compareTexts(right.createdAt, left.createdAt)), ...damaged];
  }

  /** The change, if it still is what was prepared. */
  async load(agent: AgentRecordSchema, id: string, mayWrite = false): Promise<Proposal> {
    const path = await managedPath(agent.directory, `${FOLDER}/${id}.json`);
    const versions = new ProvenVersions(agent.directory);
    return (
      this.#unchanged(path) ??
      this.#read(agent, id, { path, mayWrite, versions }).catch((error) => {
        throw error instanceof Refusal ? error : damage(path, error);
      })
    );
  }

  /** On the spot, since a list asks for hundreds of records at once. */
  #unchanged(path: string): Proposal | undefined {
    const known = this.#records.get(path);
    return known && known.stamp === stampNow(path) ? known.proposal : undefined;
  }

  async #read(
    agent: AgentRecordSchema,
    id: string,
    { path, mayWrite, versions }: { path: string; mayWrite: boolean; versions: ProvenVersions },
  ): Promise<Proposal> {
    const stamp = stampNow(path);
    const text = readSmallFile(path)?.toString() ?? (await textFile(path, MAX_RECORD_BYTES));
    if (text === null || stamp === undefined) throw new Refusal('AGENT_NOT_FOUND', 'Improvement not found.');
    const stored: unknown = JSON.parse(text);
    if (isRecord(stored)) delete stored.replaced; // for a short time, records had this field
    if (!isCurrent(stored)) {
      const { before, after, ...old } = ProposalSchema.parse(stored);
      requireSame(agent, id, old, stateDigest(before) === old.beforeHash && stateDigest(after) === old.afterHash);
      if (!mayWrite) throw new InlineRecord();
      return this.keep(agent, old, { before, after });
    }
    const proposal = GitProposalSchema.parse(stored);
    const { beforeCommit, beforeHash, afterCommit, afterHash } = proposal;
    const isWhole = (await versions.holds(beforeCommit, beforeHash)) && (await versions.holds(afterCommit, afterHash));
    requireSame(agent, id, proposal, isWhole);
    this.#records.set(path, { stamp, proposal });
    return proposal;
  }

  /**
   * Writes both versions, then the record. With `earlier`, they come after its second one, which is written once: a way back
   * leads to the same version, however often an agent changes its files.
   */
  async keep(
    agent: AgentRecordSchema,
    draft: Omit<InlineProposal, 'before' | 'after'>,
    { before, after }: { readonly before: AgentState; readonly after: AgentState },
    earlier?: Pick<Proposal, 'afterCommit' | 'afterHash'>,
  ): Promise<Proposal> {
    const { id, summary, reason = summary } = draft;
    const revisions = new AgentGitRevisions(agent.directory);
    const message = (title: string, why: string) =>
      [`${title}: ${summary}`, '', `${why}: ${reason}`, ...changeLines(draft)].join('\n');
    const beforeCommit = await revisions.write(
      before,
      message('Before', 'Reason for planned change'),
      earlier?.afterCommit ?? agent.harnessCommit ?? null,
      `refs/proposals/${id}/before`,
    );
    const afterCommit =
      earlier?.afterHash === draft.afterHash
        ? earlier.afterCommit
        : await revisions.write(after, message('Proposed', 'Reason'), beforeCommit, `refs/proposals/${id}/after`);
    const versions = new ProvenVersions(agent.directory);
    await versions.note(beforeCommit, draft.beforeHash);
    await versions.note(afterCommit, draft.afterHash);
    const proposal: Proposal = { ...draft, storage: 'git', beforeCommit, afterCommit };
    await this.save(agent, proposal);
    return proposal;
  }

  /**
   * Writes one small file, for a run that waits for it at each of its changes: both versions get their commits when somebody
   * reads it. What the run writes next is flushed and moved later, so no power cut leaves that without this.
   *
   * `replaced` are digests of what the latest changes replace: the agent still has that when they are prevented at the last
   * moment. They stand beside the record, since earlier versions refuse new fields in it, and some older ones may follow them.
   */
  async keepQuickly(
    agent: AgentRecordSchema,
    draft: Omit<InlineProposal, 'before' | 'after'>,
    states: { readonly before: AgentState; readonly after: AgentState },
    replaced: readonly string[],
  ): Promise<void> {
    const file = await replacedFile(agent, draft.id, true);
    await writeFile(file, replaced.join('\n'), { mode: 0o600, flag: WRITE_OVER });
    const [before, after] = [states.before, states.after].map(({ config, resources }) => ({
      config,
      resources: Object.fromEntries(resources),
    }));
    const text = JSON.stringify({ ...draft, before, after });
    if (draft.changedFields.length > 0 || text.length > MAX_QUICK_UNITS) await this.keep(agent, draft, states);
    else await this.#place(agent, draft.id, text);
  }

  async replaced(agent: AgentRecordSchema, id: string): Promise<readonly string[]> {
    return (await textFile(await replacedFile(agent, id)))?.split('\n') ?? [];
  }

  save(agent: AgentRecordSchema, proposal: Proposal): Promise<void> {
    return this.#place(agent, proposal.id, JSON.stringify(GitProposalSchema.parse(proposal)));
  }

  async #place(agent: AgentRecordSchema, id: string, text: string): Promise<void> {
    const path = await managedPath(agent.directory, `${FOLDER}/${id}.json`, true);
    await sweepStaged(path);
    await atomicFile(path, text);
  }
}

const replacedFile = ({ directory }: AgentRecordSchema, id: string, create = false): Promise<string> =>
  managedPath(directory, `${FOLDER}/${id}.replaced`, create);

export const isDamaged = (entry: Listed[number]): entry is StoredFileError => entry instanceof StoredFileError;

function damage(path: string, cause: unknown): StoredFileError {
  if (cause instanceof InlineRecord) throw cause;
  if (isDiskRefusal(cause)) return new StoredFileError('unreadable', `${path} cannot be read.`, [], { cause });
  return new StoredFileError('invalid', `${path} is not valid.`, [], { cause });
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
  proposal: Pick<Proposal, 'id' | 'agentId'>,
  isWhole: boolean,
): void {
  if (proposal.agentId === agent.id && proposal.id === id && isWhole) return;
  throw new Refusal('AGENT_INVALID', 'Improvement identity or content mismatch.');
}
