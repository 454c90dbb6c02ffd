import { lstatSync } from 'node:fs';
import { basename, dirname, join, relative, resolve } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { canonicalPathSync, isInside } from '../../kernel/canonical-path.js';
import { chunks } from '../../kernel/group.js';
import { type FileUse, folded, type Places, refusalOf } from './file-rules.js';
import type { ResourceSnapshot } from './resource-snapshot.js';

/** Whether the agent may read all of these files now, or at least hear their names. The answer can change at any time. */
export type AuthorizeFileRead = (paths: readonly string[], namesOnly?: boolean) => Promise<boolean>;

/** No option can be left out: a guard that is missing would let everything pass. */
export interface GuardOptions {
  readonly authorize: AuthorizeFileRead;
  /** Asked before one of the agent's own instructions, skills or scripts gets another text. */
  readonly prepareOwnChange: (path: string, text: string) => Promise<boolean>;
  /** Where the application keeps its secrets, which need not be the workspace. */
  readonly dataDirectory: string;
  /** Whether the session has a tool of this name: refusals name no others. */
  readonly hasTool: (name: string) => boolean;
  /** This computer's, but for tests. */
  readonly system?: NodeJS.Platform;
}

const LINK = 'Symbolic link paths are not supported by Agent file tools.';

/** A folder as it is written, and as it is without links: it may lie on another disk. */
interface Folder {
  readonly written: string;
  readonly real: string;
}

const folderAt = (written: string): Folder => ({ written, real: canonicalPathSync(written) });

const movedInto = (from: string, to: string, path: string): string => join(to, relative(from, path));

/**
 * Decides for one execution which files its tools may touch. Only the ways to the agent's folder and to what it was given
 * are resolved once: below them no link is followed, and each use is judged anew.
 */
export class FileGuard {
  readonly #places: Places;
  readonly #root: Folder;
  readonly #workspace: Folder;
  /** The innermost first. */
  readonly #given: readonly Folder[];
  readonly #authorize: AuthorizeFileRead;
  readonly #hasTool: (name: string) => boolean;

  constructor(
    context: AgentContext,
    snapshot: ResourceSnapshot,
    { authorize, dataDirectory, hasTool, system = process.platform }: GuardOptions,
  ) {
    const { cwd, sharedPiPackages = [], sharedOutputDirectory, inputs, resourceDirectory, ownership } = context;
    const root = resolve(cwd);
    const agents = dirname(root);
    const packages = sharedPiPackages.map((path) => folderAt(resolve(path)));
    const outputs = [
      ...(sharedOutputDirectory === undefined ? [] : [resolve(sharedOutputDirectory)]),
      ...(basename(agents) === 'agents' ? [join(dirname(agents), 'output')] : []),
    ].map(folderAt);
    const given = inputs.map((path) => folderAt(resolve(root, path)));
    this.#authorize = authorize;
    this.#hasTool = hasTool;
    this.#root = folderAt(root);
    this.#workspace = folderAt(dirname(agents));
    this.#given = [...packages, ...outputs, ...given].sort((one, other) => other.written.length - one.written.length);
    this.#places = {
      system,
      root,
      agentsFolders: [agents, dirname(this.#root.real)].map(folded),
      packages: packages.map(({ real }) => real),
      outputs: outputs.map(({ real }) => real),
      inputs: given.map(({ real }) => real),
      dataDirectories: [dataDirectory, canonicalPathSync(dataDirectory)].map(folded),
      isVersioned: resourceDirectory !== undefined,
      isSystemAgent: ownership === 'system',
      snapshot,
    };
  }

  /** The path as all others here write it: as in `cwd` among the agent's own files, without links elsewhere. */
  placeOf(path: string): string {
    const { written, real } = this.#root;
    if (isInside(written, path)) return path;
    if (isInside(real, path)) return movedInto(real, written, path);
    const folder = this.#given.find((folder) => isInside(folder.written, path));
    return folder ? movedInto(folder.written, folder.real, path) : path;
  }

  /** Whether the rules let the path be read. `check` asks the host as well. */
  isOpen(path: string): boolean {
    return this.#refusalOf(path, 'read') === undefined;
  }

  /** Throws what the model is to read when the absolute path may not be used so. */
  async check(path: string, use: FileUse): Promise<void> {
    const refusal = this.#refusalOf(path, use);
    if (refusal !== undefined) throw new Error(refusal);
    if (use === 'resource' && this.#places.snapshot.textOf(path) !== undefined) return;
    if (use !== 'write' && !(await this.#mayRead([path]))) {
      throw new Error('Connected-data source access is not approved for this Agent and model.');
    }
    if (this.#leadsThroughLink(path)) throw new Error(LINK);
  }

  /** Those of the paths that may be read. They stand in a folder that has been checked. */
  async readable(paths: readonly string[], folder: string): Promise<string[]> {
    const open = paths.filter((path) => this.isOpen(path));
    return (await this.authorized(open)).filter((path) => !leadsThroughLink(path, folder));
  }

  /** For what was just read: it goes no further when a file, or the permission, has changed meanwhile. */
  async checkAfterRead(...paths: readonly string[]): Promise<void> {
    if (paths.some((path) => this.#leadsThroughLink(path))) throw new Error(LINK);
    if (!(await this.#mayRead(paths))) throw new Error('Connected-data source access changed during the read.');
  }

  #leadsThroughLink(path: string): boolean {
    return leadsThroughLink(path, isInside(this.#root.written, path) ? this.#root.written : undefined);
  }

  /** The host writes all that lies in the workspace as the user has chosen it. */
  #mayRead(paths: readonly string[], namesOnly?: boolean): Promise<boolean> {
    const { written, real } = this.#workspace;
    const places = paths.map((path) => (isInside(real, path) ? movedInto(real, written, path) : path));
    return this.#authorize(places, namesOnly);
  }

  #refusalOf(path: string, use: FileUse): string | undefined {
    const refusal = refusalOf(path, use, this.#places);
    if (typeof refusal !== 'object') return refusal;
    return this.#hasTool(refusal.tool) ? refusal.text : refusal.otherwise;
  }

  /** The paths that the host allows. One question for all; only after a no are there more, to find out which it means. */
  async authorized(paths: readonly string[], namesOnly?: boolean): Promise<readonly string[]> {
    if (paths.length === 0 || (await this.#mayRead(paths, namesOnly))) return paths;
    if (paths.length === 1) return [];
    const parts = chunks(paths, Math.ceil(paths.length / 8));
    return (await Promise.all(parts.map((part) => this.authorized(part, namesOnly)))).flat();
  }
}

/** Looks at the path and at all folders above it, up to `folder`. Synchronous: a search asks for thousands of paths. */
function leadsThroughLink(path: string, folder?: string): boolean {
  for (let place = path; place !== folder; place = dirname(place)) {
    if (lstatSync(place, { throwIfNoEntry: false })?.isSymbolicLink()) return true;
    if (place === dirname(place)) break;
  }
  return false;
}
