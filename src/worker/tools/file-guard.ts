import { lstatSync } from 'node:fs';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { isInside } from '../../kernel/canonical-path.js';
import type { ResourceSnapshot } from './resource-snapshot.js';

/** Whether the agent may read this file now. The answer can change at any time. */
export type AuthorizeFileRead = (path: string) => Promise<boolean>;

/** "resource" is a read that the snapshot of the agent's resources may answer. */
export type FileUse = 'read' | 'resource' | 'write';

interface Access {
  readonly use: FileUse;
  readonly path: string;
  /** The first name of the path below the agent's folder: empty for the folder itself, undefined outside. */
  readonly top: string | undefined;
  /** Known to be no link, and none above it. */
  readonly folder: string | undefined;
}

interface Places {
  readonly root: string;
  readonly packages: readonly string[];
  readonly outputs: readonly string[];
  readonly inputs: readonly string[];
  readonly isVersioned: boolean;
  readonly isSystemAgent: boolean;
  readonly snapshot: ResourceSnapshot;
  readonly authorize: AuthorizeFileRead;
}

const LINK = 'Symbolic link paths are not supported by Agent file tools.';

type Applies = (access: Access, places: Places) => boolean | Promise<boolean>;

/** The first step that applies decides, and the model reads its text. Without a text the path is accepted there. */
const steps: readonly (readonly [Applies, refusal?: string])[] = [
  [
    ({ use, path }, { packages }) => use === 'write' && isInAny(packages, path),
    'Installed Pi plugin resources are read-only through Agent file tools.',
  ],
  [
    ({ path }, { root, outputs, packages, inputs }) => !isInAny([root, ...outputs, ...packages, ...inputs], path),
    "Path is outside this Agent's working directory and selected input paths. Use voprascli for application state and shared outputs.",
  ],
  [
    ({ use, top }, { isVersioned }) =>
      use === 'write' &&
      isVersioned &&
      ['harness-resources', 'AGENTS.md', 'skills', 'scripts'].some((name) => isNamed(top, name)),
    'Versioned Agent resources are changed through improvement proposals, not file tools.',
  ],
  [
    ({ use, top }) => use === 'write' && isNamed(top, 'predefine-skills'),
    'Predefined skills are product-owned and read-only; create a user skill under skills/ instead.',
  ],
  [
    ({ path, top }, { snapshot }) => isNamed(top, 'predefine-skills') && snapshot.textOf(path) === undefined,
    'This product skill is not assigned to the Agent.',
  ],
  [
    ({ use, top }) => use === 'write' && top === undefined,
    'Selected inputs are read-only; write working files inside this Agent directory.',
  ],
  [
    ({ path, top }, { root, packages, outputs }) =>
      top === undefined && isInside(folded(dirname(root)), folded(path)) && !isInAny([...packages, ...outputs], path),
    'Other Agents are managed through voprascli, not filesystem tools.',
  ],
  [
    ({ path }) => path.split(sep).some((name) => isNamed(name, '.ruravo')),
    'Application-owned operational files are accessed through voprascli, not basic file tools.',
  ],
  [
    ({ use, top }, { isSystemAgent }) => use === 'write' && isSystemAgent && top !== 'work',
    'System Agent definitions are protected. Write temporary working files under work/ or publish deliverables with render_ui.',
  ],
  [({ use, path }, { snapshot }) => use === 'resource' && snapshot.textOf(path) !== undefined],
  [
    async ({ use, path }, { authorize }) => use !== 'write' && !(await authorize(path)),
    'Connected-data source access is not approved for this Agent and model.',
  ],
  [({ path, folder }) => leadsThroughLink(path, folder), LINK],
];

/** Decides for one execution which files its tools may touch. Nothing is remembered: each use is judged anew. */
export class FileGuard {
  readonly #places: Places;

  constructor(context: AgentContext, snapshot: ResourceSnapshot, authorize: AuthorizeFileRead = async () => true) {
    const { cwd, sharedPiPackages = [], sharedOutputDirectory, inputs, resourceDirectory, ownership } = context;
    const root = resolve(cwd);
    const agents = dirname(root);
    this.#places = {
      root,
      packages: sharedPiPackages.map((path) => resolve(path)),
      outputs: [
        ...(sharedOutputDirectory === undefined ? [] : [resolve(sharedOutputDirectory)]),
        ...(basename(agents) === 'agents' ? [join(dirname(agents), 'output')] : []),
      ],
      inputs: inputs.map((path) => resolve(root, path)),
      isVersioned: resourceDirectory !== undefined,
      isSystemAgent: ownership === 'system',
      snapshot,
      authorize,
    };
  }

  /**
   * Throws what the model is to read when the absolute path may not be used so. A search gives the `folder` in which it
   * found the path and which it has checked.
   */
  async check(path: string, use: FileUse, folder?: string): Promise<void> {
    const { root } = this.#places;
    const top = isInside(root, path) ? relative(root, path).split(sep)[0] : undefined;
    const access = { use, path, top, folder };
    for (const [applies, refusal] of steps) {
      if (!(await applies(access, this.#places))) continue;
      if (refusal === undefined) return;
      throw new Error(refusal);
    }
  }

  /** For what was just read: it goes no further when the file, or the permission, has changed meanwhile. */
  async checkAfterRead(path: string): Promise<void> {
    if (leadsThroughLink(path)) throw new Error(LINK);
    if (!(await this.#places.authorize(path))) {
      throw new Error('Connected-data source access changed during the read.');
    }
  }
}

const isInAny = (folders: readonly string[], path: string): boolean => folders.some((folder) => isInside(folder, path));

const folded = (text: string): string => text.normalize('NFKC').toLowerCase();

/** Whether a disk may take one name for the other: many ignore case, and Windows finds ".ruravo" as "RURAVO~1" too. */
function isNamed(found: string | undefined, name: string): boolean {
  if (found === undefined) return false;
  const [, short] = /^(.{6})~\d+$/.exec(folded(found)) ?? [];
  return short === undefined ? folded(found) === folded(name) : folded(name).replace(/\W/g, '').startsWith(short);
}

/** Looks at the path and at all folders above it, up to `folder`. Synchronous: a search asks for thousands of paths. */
function leadsThroughLink(path: string, folder?: string): boolean {
  for (let place = path; place !== folder; place = dirname(place)) {
    if (lstatSync(place, { throwIfNoEntry: false })?.isSymbolicLink()) return true;
    if (place === dirname(place)) break;
  }
  return false;
}
