import { canonicalJson, sha256 } from '../../kernel/json.js';
import { type AgentBundle, type BundleFile, invalid, isBelow, safePath } from './bundle-format.js';

export const INSTRUCTIONS = 'agent/AGENTS.md';
const places = /^(agent\/(skills|scripts)|plugins|coding|library)\//;

/** Throws unless each file is what it says, and all of them can stand side by side on any disk. */
export function checkFiles(files: readonly BundleFile[]): void {
  const seen = new Set<string>();
  for (const { path, data, sha256: digest } of files) {
    safePath(path);
    if (path !== INSTRUCTIONS && !places.test(path)) throw invalid('Unexpected asset path', path);
    const known = path.toLowerCase();
    if (seen.has(known)) throw invalid('Duplicate asset path', path);
    seen.add(known);
    const bytes = Buffer.from(data, 'base64');
    if (bytes.toString('base64') !== data || sha256(bytes) !== digest) {
      throw invalid('File integrity check failed', path);
    }
  }
  refuseFilesAsFolders(seen);
}

/** Refuses files with others below them. With a "/" at its end, a path is sorted right before what lies below it. */
function refuseFilesAsFolders(paths: Iterable<string>): void {
  let before = '';
  for (const path of Array.from(paths, (path) => `${path}/`).sort()) {
    if (before && path.startsWith(before)) throw invalid('Conflicting file/directory paths', path.slice(0, -1));
    before = path;
  }
}

/** Throws unless everything that the bundle names is in it. */
export function checkAssets({ files, plugins, codingAssets, librarySkills = [] }: AgentBundle): void {
  const hasFiles = (root: string) => files.some(({ path }) => isBelow(root, path));
  for (const { root } of plugins) {
    if (!/^plugins\/\d+$/.test(root) || !hasFiles(root)) throw invalid('Invalid plugin root', root);
  }
  for (const { kind, root } of codingAssets) {
    if (!root.startsWith(`coding/${kind}/`) || !hasFiles(root)) throw invalid('Invalid coding asset root', root);
  }
  for (const { id, root, version } of librarySkills) {
    if (root !== `library/${id}`) throw invalid('Invalid library root', root);
    const texts = files.flatMap(({ path, data }) =>
      path.startsWith(`${root}/`)
        ? [[path.slice(root.length + 1), Buffer.from(data, 'base64').toString('utf8')] as const]
        : [],
    );
    const isWhole = texts.some(([path]) => path === 'SKILL.md');
    if (!isWhole || versionOf(texts) !== version) throw invalid('Library version integrity check failed', root);
  }
}

/** The name of a version of a skill, as the library makes it. */
const versionOf = (texts: Iterable<readonly [string, string]>): string =>
  sha256(canonicalJson(Object.fromEntries(texts)));
