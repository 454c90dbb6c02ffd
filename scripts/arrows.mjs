// Refuses an import that runs against the house's one-way arrows, type-only imports included, programs in a circle, and
// files that nobody has put where their kind is listed.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { pathToFileURL } from 'node:url';

/** Each service sees those before it, by their `service.ts` alone. */
const services = [
  'settings',
  'models',
  'desktop',
  'connections',
  'traces',
  'ontology',
  'skills',
  'agents',
  'outputs',
  'executions',
  'schedules',
  'improvement',
  'network',
];
const below = ['contracts', 'kernel', 'formats', 'platform'];

/** For each folder of `src`: the folders that it may see beside itself, and whether packages and Node are open to it. */
const allowed = {
  contracts: { folders: [], packages: ['zod', 'yaml'], node: ['contracts/paths.ts'] },
  kernel: { folders: ['contracts'], packages: ['zod', '@photostructure/sqlite', '@ulmira/pi-runtime'], node: true },
  formats: { folders: ['contracts', 'kernel'], packages: true, node: true },
  platform: { folders: ['contracts', 'kernel'], packages: true, node: true },
  ...Object.fromEntries(
    services.map((name, place) => [
      name,
      { folders: [...below, ...services.slice(0, place)], packages: true, node: true },
    ]),
  ),
  host: { folders: [...below, ...services], packages: true, node: true },
  worker: { folders: ['contracts', 'kernel', 'formats'], packages: true, node: true },
  cli: { folders: ['contracts'], packages: [], node: true },
  page: { folders: ['contracts'], packages: true, node: false },
};

const specifiers =
  /(?:^|\s)(?:import|export)\s([^'"`;]*?)from\s*['"]([^'"]+)['"]|(?:^|\s)import\s*['"]([^'"]+)['"]|import\(\s*['"]([^'"]+)['"]/g;
/** Whether nobody imports the file: the system, the browser, another program or the compiler begins with it. */
const isStarted = (file) =>
  /(^|[\\/])(main|vite\.config|pi-runtime-probe|database-statement|[^\\/]+\.(thread|d))$|[\\/]extensions[\\/]/.test(
    file,
  );
const isTest = (file) => /\.(test|fixture)\.[jt]sx?$/.test(file);
const within = (rule, value) => rule === true || (Array.isArray(rule) && rule.includes(value));

function refusal(root, file, specifier) {
  const path = relative(root, file).split(sep).join('/');
  const inPackage = path.startsWith('packages/');
  const [, from, screen] = path.split('/');
  const rule = allowed[from];
  if (!inPackage && !rule) return `${from} has no place among the services in scripts/arrows.mjs yet`;
  if (specifier.startsWith('.')) {
    const target = relative(root, resolve(dirname(file), specifier))
      .split(sep)
      .join('/');
    if (isTest(target)) return 'what stands in for something in tests stays in tests';
    if (inPackage)
      return target.startsWith(path.split('/').slice(0, 3).join('/')) ? undefined : 'a package sees only itself';
    const [top, to, ...inside] = target.split('/');
    if (top === 'packages') return 'a package is imported by its name';
    if (top !== 'src') return `src sees nothing of ${top}`;
    if (from === 'page' && to === 'page') return screenRefusal(screen, inside[0]);
    if (from === to) return undefined;
    if (from === 'page' && target.includes('paths')) return 'paths are for programs that run on Node';
    if (!rule.folders.includes(to)) return `${from} must not see ${to}`;
    return services.includes(to) ? faceRefusal(from, to, inside.join('/')) : undefined;
  }
  if (inPackage) return undefined;
  if (specifier.startsWith('node:')) {
    return within(rule.node, path.slice('src/'.length)) ? undefined : `${from} must run without Node`;
  }
  const name = specifier
    .split('/')
    .slice(0, specifier.startsWith('@') ? 2 : 1)
    .join('/');
  return within(rule.packages, name) ? undefined : `${from} must not load ${name}`;
}

/** The host alone also fetches the handlers. */
function faceRefusal(from, to, file) {
  if (file === 'service.js' || (from === 'host' && /^operations(\.js$|\/)/.test(file))) return undefined;
  return `${file} is private to ${to}`;
}

/** Within the page: all screens see what they share, and only the shell sees all of them. */
function screenRefusal(from, to) {
  const isFree = from === to || to === 'shared' || from === 'shell' || from?.includes('.');
  return isFree ? undefined : `${from} must not see ${to}`;
}

export function findForbiddenImports(root) {
  const found = [];
  const loads = new Map();
  const used = new Set();
  for (const folder of ['src', 'packages']) {
    for (const entry of readdirSync(join(root, folder), { recursive: true })) {
      const file = join(root, folder, entry);
      if (!/\.tsx?$/.test(entry) || isTest(entry) || /(^|[\\/])(node_modules|dist)[\\/]/.test(entry)) continue;
      const loaded = [];
      for (const [, names, a, b, c] of readFileSync(file, 'utf8').matchAll(specifiers)) {
        const specifier = a ?? b ?? c;
        const why = refusal(root, file, specifier);
        if (why) found.push(`${relative(root, file)} imports ${specifier}: ${why}`);
        if (!specifier.startsWith('.')) continue;
        const target = resolve(dirname(file), specifier);
        used.add(target);
        if (!c && !names?.startsWith('type ')) loaded.push(target);
      }
      loads.set(file.replace(/\.tsx?$/, '.js'), loaded);
    }
  }
  for (const file of loads.keys()) {
    const name = relative(root, file).replace(/\.js$/, '');
    if (name.startsWith('src') && !used.has(file) && !isStarted(name))
      found.push(`${name}: nobody uses this file. ARCHITECTURE.md, "Where it belongs", tells where its kind is listed`);
  }
  const named = (circle) => circle.map((file) => relative(root, file).replace(/\.js$/, '')).join(' → ');
  return [...found, ...circlesIn(loads).map((circle) => `${named(circle)}: files load each other in a circle`)];
}

/** The circles in which files load each other. Types are gone by the time that files are loaded. */
function circlesIn(loads) {
  const circles = [];
  const known = new Set();
  const follow = (file, road) => {
    if (road.includes(file)) circles.push([...road.slice(road.indexOf(file)), file]);
    if (known.has(file)) return;
    known.add(file);
    for (const next of loads.get(file) ?? []) follow(next, [...road, file]);
  };
  for (const file of loads.keys()) follow(file, []);
  return circles;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const found = findForbiddenImports(resolve(import.meta.dirname, '..'));
  for (const line of found) console.error(line);
  process.exitCode = found.length ? 1 : 0;
}
