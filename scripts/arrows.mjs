// Refuses an import that runs against the house's one-way arrows, type-only imports included.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { pathToFileURL } from 'node:url';

const services = ['settings', 'models', 'desktop', 'connections', 'ontology', 'agents', 'executions', 'outputs', 'skills', 'schedules', 'improvement', 'network'];
const service = { folders: ['contracts', 'kernel', 'formats', 'platform'], packages: true, node: true };

/** For each folder of `src`: the folders that it may see beside itself, and whether packages and Node are open to it. */
const allowed = {
  contracts: { folders: [], packages: ['zod', 'yaml'], node: ['contracts/paths.ts'] },
  kernel: { folders: ['contracts'], packages: ['zod'], node: true },
  formats: { folders: ['contracts', 'kernel'], packages: true, node: true },
  platform: { folders: ['contracts', 'kernel'], packages: true, node: true },
  ...Object.fromEntries(services.map((name) => [name, service])),
  host: { folders: ['contracts', 'kernel', 'formats', 'platform', ...services], packages: true, node: true },
  worker: { folders: ['contracts', 'kernel', 'formats'], packages: true, node: true },
  cli: { folders: ['contracts'], packages: [], node: true },
  page: { folders: ['contracts'], packages: true, node: false },
};

const specifiers =
  /(?:^|\s)(?:import|export)\s[^'"`;]*?from\s*['"]([^'"]+)['"]|(?:^|\s)import\s*['"]([^'"]+)['"]|import\(\s*['"]([^'"]+)['"]/g;
const isTest = (file) => /\.test\.tsx?$/.test(file);
const within = (rule, value) => rule === true || (Array.isArray(rule) && rule.includes(value));

function refusal(root, file, specifier) {
  const path = relative(root, file).split(sep).join('/');
  const inPackage = path.startsWith('packages/');
  if (specifier.startsWith('.')) {
    const target = relative(root, resolve(dirname(file), specifier))
      .split(sep)
      .join('/');
    if (inPackage)
      return target.startsWith(path.split('/').slice(0, 3).join('/')) ? undefined : 'a package sees only itself';
    const [, from] = path.split('/');
    const [top, to] = target.split('/');
    if (top === 'packages') return 'a package is imported by its name';
    if (top !== 'src') return `src sees nothing of ${top}`;
    if (from === 'page' && to === 'contracts' && target.includes('paths'))
      return 'paths are for programs that run on Node';
    return from === to || allowed[from]?.folders.includes(to) ? undefined : `${from} must not see ${to}`;
  }
  if (inPackage) return undefined;
  const folder = path.split('/')[1];
  const rule = allowed[folder];
  if (!rule) return `${folder} has no row in the table of arrows`;
  if (specifier.startsWith('node:')) {
    return within(rule.node, path.slice('src/'.length)) ? undefined : `${folder} must run without Node`;
  }
  const name = specifier
    .split('/')
    .slice(0, specifier.startsWith('@') ? 2 : 1)
    .join('/');
  return within(rule.packages, name) ? undefined : `${folder} must not load ${name}`;
}

export function findForbiddenImports(root) {
  const found = [];
  for (const folder of ['src', 'packages']) {
    for (const entry of readdirSync(join(root, folder), { recursive: true })) {
      const file = join(root, folder, entry);
      if (!/\.tsx?$/.test(entry) || isTest(entry) || /(^|[\\/])(node_modules|dist)[\\/]/.test(entry)) continue;
      for (const [, a, b, c] of readFileSync(file, 'utf8').matchAll(specifiers)) {
        const why = refusal(root, file, a ?? b ?? c);
        if (why) found.push(`${relative(root, file)} imports ${a ?? b ?? c}: ${why}`);
      }
    }
  }
  return found;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const found = findForbiddenImports(resolve(import.meta.dirname, '..'));
  for (const line of found) console.error(line);
  process.exitCode = found.length ? 1 : 0;
}
