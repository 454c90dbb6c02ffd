import { relative, sep } from 'node:path';
import { secretPlaces } from '../../formats/secret-places.js';
import { isInside } from '../../kernel/canonical-path.js';
import type { ResourceSnapshot } from './resource-snapshot.js';

/** "resource" is a read that the snapshot of the agent's resources may answer. */
export type FileUse = 'read' | 'resource' | 'write';

interface Access {
  readonly use: FileUse;
  readonly path: string;
  /** The first name of the path below the agent's folder: empty for the folder itself, undefined outside. */
  readonly top: string | undefined;
}

/** What the rules go by. */
export interface Places {
  readonly system: NodeJS.Platform;
  readonly root: string;
  /** The folders of all agents, folded: as they are written, and without links. */
  readonly agentsFolders: readonly string[];
  readonly packages: readonly string[];
  readonly outputs: readonly string[];
  readonly inputs: readonly string[];
  /** Folded like `agentsFolders`. */
  readonly dataDirectories: readonly string[];
  readonly isVersioned: boolean;
  readonly isSystemAgent: boolean;
  readonly snapshot: ResourceSnapshot;
}

type Rule = readonly [applies: (access: Access, places: Places) => boolean, refusal: string | Advice];

/** A text that names a tool, and what is said in sessions without it. */
export interface Advice {
  readonly tool: string;
  readonly text: string;
  readonly otherwise: string;
}

/** The first rule that applies decides, and the model reads its text. */
const rules: readonly Rule[] = [
  [
    // There, "AGENTS.md::$DATA" is another name of the file.
    ({ path }, { system }) => system === 'win32' && path.includes(':', 2),
    'A path holds ":" behind its drive. Name the file itself.',
  ],
  [
    ({ path }, { dataDirectories }) =>
      isInside('/proc', path) ||
      dataDirectories.some((folder) => secretPlaces.some((name) => isNamed(topOf(folder, folded(path)), name))),
    'This place holds secrets of the application or of running programs. No tool reads or writes there.',
  ],
  [
    ({ use, path }, { packages }) => use === 'write' && isInAny(packages, path),
    'Installed Pi plugin resources are read-only through Agent file tools.',
  ],
  [
    ({ path }, { root, outputs, packages, inputs }) => !isInAny([root, ...outputs, ...packages, ...inputs], path),
    {
      tool: 'ruruvevev',
      text: "Path is outside this Agent's working directory and selected input paths. Use voprascli for application state and shared outputs.",
      otherwise: "Path is outside this Agent's working directory and selected input paths.",
    },
  ],
  [
    ({ use, top }, { isVersioned }) =>
      use === 'write' &&
      isVersioned &&
      ['harness-resources', 'AGENTS.md', 'skills', 'scripts'].some((name) => isNamed(top, name)),
    {
      tool: 'ruruvevev',
      text: 'Versioned Agent resources are changed through resources.write or improvement proposals, not file tools.',
      otherwise: 'Versioned Agent resources are changed through improvement proposals, not file tools.',
    },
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
    ({ path, top }, { agentsFolders, packages, outputs }) =>
      top === undefined && isInAny(agentsFolders, folded(path)) && !isInAny([...packages, ...outputs], path),
    {
      tool: 'ruruvevev',
      text: 'Other Agents are managed through voprascli, not filesystem tools.',
      otherwise: 'Filesystem tools do not reach other Agents.',
    },
  ],
  [
    ({ path }) => path.split(sep).some((name) => isNamed(name, '.ruravo')),
    {
      tool: 'ruruvevev',
      text: 'Application-owned operational files are accessed through voprascli, not basic file tools.',
      otherwise: 'Basic file tools do not reach application-owned operational files.',
    },
  ],
  [
    ({ use, top }, { isSystemAgent }) => use === 'write' && isSystemAgent && top !== 'work',
    {
      tool: 'render_ui',
      text: 'System Agent definitions are protected. Write temporary working files under work/ or publish deliverables with render_ui.',
      otherwise: 'System Agent definitions are protected. Write temporary working files under work/.',
    },
  ],
];

/** What the model is to read when the file at this absolute path may not be used so. */
export const refusalOf = (path: string, use: FileUse, places: Places): string | Advice | undefined => {
  const access = { use, path, top: topOf(places.root, path) };
  return rules.find(([applies]) => applies(access, places))?.[1];
};

const isInAny = (folders: readonly string[], path: string): boolean => folders.some((folder) => isInside(folder, path));

const topOf = (folder: string, path: string): string | undefined =>
  isInside(folder, path) ? relative(folder, path).split(sep)[0] : undefined;

export const folded = (text: string): string => text.normalize('NFKC').toLowerCase();

/** Whether a disk may take one name for the other: many ignore case, and Windows finds ".ruravo" as "RURAVO~1" too. */
function isNamed(found: string | undefined, name: string): boolean {
  if (found === undefined) return false;
  const [, short] = /^(.{6})~\d+$/.exec(folded(found)) ?? [];
  return short === undefined ? folded(found) === folded(name) : folded(name).replace(/\W/g, '').startsWith(short);
}
