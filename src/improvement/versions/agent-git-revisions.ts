import { dirname } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';
import { invalid } from '../../contracts/agents/refusals.js';
import { ResourcePathSchema } from '../../contracts/agents/resources.js';
import { managedPath } from '../../kernel/managed-path.js';
import { movedPaths } from '../../kernel/moved.js';
import { textMap } from '../../kernel/records.js';
import type { AgentState } from './agent-state.js';
import {
  commitOf,
  encodedTree,
  entriesOf,
  type GitCommit,
  type GitEntry,
  GitObjects,
  readCommit,
} from './git/git-object.js';
import { GitRepository } from './git/git-repository.js';

export const GitCommitSchema = z.string().regex(/^[0-9a-f]{40}$/, 'Invalid commit');

/** A version as it was stored. */
export const HarnessStateSchema = z.strictObject({
  config: z.record(z.string(), z.unknown()),
  resources: textMap(z.string()),
});

const SETTINGS = 'agent.json';
/** As many as the resources of a version, and its settings. */
const MAX_FILES = 257;
const MAX_BYTES = 5 * 2 ** 20;

/** A file, or a folder of them. */
type Tree = Map<string, string | Tree>;

/**
 * The versions of one agent, as commits of a bare Git repository in its folder. Use it within `access` of the agents: two
 * who write at once would get into each other's way.
 */
export class AgentGitRevisions {
  readonly #workspace: string;
  #repository: Promise<GitRepository> | undefined;

  constructor(private readonly directory: string) {
    this.#workspace = dirname(dirname(directory));
  }

  /** Gives the new commit. Nothing refers to it but `ref`, a name that begins with "refs/". */
  async write({ config, resources }: AgentState, message: string, parent: string | null, ref: string): Promise<string> {
    const settings = { ...config, ...(namesFolderIn(this.#workspace, config) && { workspace: this.#workspace }) };
    const files = new Map([[SETTINGS, `${JSON.stringify(settings, null, 2)}\n`], ...resources]);
    const objects = new GitObjects();
    const tree = addTree(objects, treeFrom(files));
    if (parent !== null) GitCommitSchema.parse(parent);
    const time = Math.floor(Date.now() / 1_000);
    const id = objects.add('commit', commitOf({ tree, parent, message: `${message.replaceAll('\0', ' ')}\n`, time }));
    const repository = await this.#open();
    await repository.init();
    await repository.write(objects);
    await repository.point(ref, id);
    return id;
  }

  /** Names the folders of a workspace that has moved where they are now. */
  async read(commit: string): Promise<AgentState> {
    const { workspace, ...state } = await this.readAsWritten(commit);
    if (workspace === undefined) return state;
    const { inputs, coding } = state.config;
    return { ...state, config: { ...state.config, ...movedPaths({ inputs, coding }, workspace, this.#workspace) } };
  }

  async readAsWritten(commit: string): Promise<AgentState & { readonly workspace: string | undefined }> {
    const repository = await this.#open();
    const { tree } = await this.#commit(commit);
    const files: { path: string; id: string }[] = [];
    for await (const file of filesOf(repository, tree)) {
      files.push(file);
      if (files.length > MAX_FILES) break;
    }
    if (files.length > MAX_FILES || !files.some(({ path }) => path === SETTINGS)) {
      throw invalid('Invalid Agent revision tree.');
    }
    const texts = new Map<string, string>();
    let bytes = 0;
    for (const { path, id } of files) {
      if (path !== SETTINGS) ResourcePathSchema.parse(path);
      const { content } = await repository.read(id);
      bytes += content.length;
      if (bytes > MAX_BYTES) throw invalid('Agent revision exceeds size limits.');
      texts.set(path, content.toString('utf8'));
    }
    const { workspace, ...config } = JSON.parse(texts.get(SETTINGS) ?? '');
    texts.delete(SETTINGS);
    return { ...HarnessStateSchema.parse({ config, resources: texts }), workspace };
  }

  async history(commit: string): Promise<{ commit: string; parent: string | null; message: string; at: string }> {
    const { parent, message, time } = await this.#commit(commit);
    return { commit, parent, message, at: new Date(time * 1_000).toISOString() };
  }

  /** Whether the commit is the head or one of those before it. */
  async contains(head: string, commit: string): Promise<boolean> {
    if (head === commit) return true;
    GitCommitSchema.parse(commit);
    for (let next: string | null = head; next !== null; next = (await this.#commit(next)).parent) {
      if (next === commit) return true;
    }
    return false;
  }

  async #commit(id: string): Promise<GitCommit> {
    const repository = await this.#open();
    const { type, content } = await repository.read(GitCommitSchema.parse(id));
    if (type !== 'commit') throw new Error(`${id} is no commit.`);
    return readCommit(content);
  }

  #open(): Promise<GitRepository> {
    this.#repository ??= managedPath(this.directory, '.ruravo/harness.git', true).then(
      (folder) => new GitRepository(folder),
    );
    return this.#repository;
  }
}

/** Whether a version names folders in the workspace: it then says where that was, since a workspace can be moved. */
const namesFolderIn = (workspace: string, { inputs, coding }: AgentState['config']): boolean =>
  !isDeepStrictEqual(movedPaths([inputs, coding], workspace, ''), [inputs, coding]);

function treeFrom(files: ReadonlyMap<string, string>): Tree {
  const root: Tree = new Map();
  for (const [path, text] of files) {
    if (path !== SETTINGS) ResourcePathSchema.parse(path);
    const folders = path.split('/');
    const name = folders.pop() ?? '';
    let place = root;
    for (const folder of folders) {
      const next = place.get(folder) ?? new Map();
      if (typeof next === 'string') throw invalid(CONFLICT);
      place.set(folder, next);
      place = next;
    }
    if (place.has(name)) throw invalid(CONFLICT);
    place.set(name, text);
  }
  return root;
}

const CONFLICT = 'Resource file conflicts with a directory.';

function addTree(objects: GitObjects, tree: Tree): string {
  const entries = [...tree].map(([name, part]): GitEntry => {
    const isFolder = typeof part !== 'string';
    const id = isFolder ? addTree(objects, part) : objects.add('blob', Buffer.from(part));
    return { name, isFolder, id };
  });
  return objects.add('tree', encodedTree(entries));
}

async function* filesOf(
  repository: GitRepository,
  tree: string,
  folder = '',
): AsyncGenerator<{ path: string; id: string }> {
  const { content } = await repository.read(tree);
  for (const { name, isFolder, id } of entriesOf(content)) {
    if (isFolder) yield* filesOf(repository, id, `${folder}${name}/`);
    else yield { path: `${folder}${name}`, id };
  }
}
