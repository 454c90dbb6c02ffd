import { constants } from 'node:fs';
import { appendFile } from 'node:fs/promises';
import { managedPath } from '../../kernel/managed-path.js';
import { textFile } from '../../kernel/text-file.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { stateDigest } from './agent-state.js';

const FILE = '.ruravo/harness.git/digests';
const MAX_BYTES = 64 * 2 ** 20;
const ADD = constants.O_APPEND | constants.O_CREAT | constants.O_WRONLY | (constants.O_NOFOLLOW ?? 0);

/**
 * Which commits of an agent hold the state of which digest. Finding out takes reading a whole version, so it is written
 * down for good: versions never change.
 */
export class ProvenVersions {
  readonly #revisions: AgentGitRevisions;
  #proofs: Promise<Set<string>> | undefined;

  constructor(private readonly directory: string) {
    this.#revisions = new AgentGitRevisions(directory);
  }

  async holds(commit: string, digest: string): Promise<boolean> {
    this.#proofs ??= this.#read();
    if ((await this.#proofs).has(proofOf(commit, digest))) return true;
    if (stateDigest(await this.#revisions.readAsWritten(commit)) !== digest) return false;
    await this.note(commit, digest);
    return true;
  }

  /** What cannot be written down is found out again. */
  async note(commit: string, digest: string): Promise<void> {
    const path = await managedPath(this.directory, FILE);
    await appendFile(path, `${proofOf(commit, digest)}\n`, { flag: ADD, mode: 0o600 }).catch(() => {});
  }

  async #read(): Promise<Set<string>> {
    const text = await managedPath(this.directory, FILE).then((path) => textFile(path, MAX_BYTES));
    return new Set(text?.split('\n'));
  }
}

const proofOf = (commit: string, digest: string): string => `${commit} ${digest}`;
