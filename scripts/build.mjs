// Builds the programs into dist/. Names on the command line (runtime, programs, page) choose what; none means all.
import { cpSync, existsSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';

const root = resolve(import.meta.dirname, '..');
const manifest = (folder) => JSON.parse(readFileSync(join(root, folder, 'package.json'), 'utf8'));

// These load in one piece with the program, which spares a start dozens of small files.
const bundled = ['zod', 'yaml'];

const runtime = () => replaceFolder(join(root, 'packages/pi-runtime/dist'), fillRuntime);

async function fillRuntime(folder) {
  const { build } = await import('esbuild');
  await build({
    ...shared,
    entryPoints: Object.fromEntries(
      Object.values(manifest('packages/pi-runtime').exports).map((entry) => [
        entry.default.replace(/^\.\/dist\/|\.js$/g, ''),
        join(root, 'packages/pi-runtime', entry['ulmira-source']),
      ]),
    ),
    chunkNames: 'parts/[name]-[hash]',
    outdir: folder,
    splitting: true,
    packages: 'external',
  });
}

const programs = () => replaceFolder(join(root, 'dist/programs'), fillPrograms);

/** Filled aside and moved into place, so that a failed build leaves the last good one. */
async function replaceFolder(place, fill) {
  const fresh = `${place}.${process.pid}`;
  try {
    await fill(fresh);
    rmSync(place, { recursive: true, force: true });
    renameSync(fresh, place);
  } finally {
    rmSync(fresh, { recursive: true, force: true });
  }
}

async function fillPrograms(folder) {
  const { build } = await import('esbuild');
  const external = Object.keys(manifest('.').dependencies).filter((name) => !bundled.includes(name));
  const entries = { host: 'src/host/main.ts', worker: 'src/worker/main.ts' };
  const present = Object.entries(entries).filter(([, file]) => existsSync(join(root, file)));
  await Promise.all([
    build({
      ...shared,
      entryPoints: Object.fromEntries(present.map(([name, file]) => [name, join(root, file)])),
      outdir: folder,
      chunkNames: 'parts/[name]-[hash]',
      splitting: true,
      external,
      plugins: [englishOnly],
      // Some bundled packages are CommonJS and ask for Node's modules with require.
      banner: {
        js: "import { createRequire as ulmiraRequire } from 'node:module'; const require = ulmiraRequire(import.meta.url);",
      },
    }),
    // CommonJS in one small file starts soonest, and the client does little else than start.
    build({
      ...shared,
      format: 'cjs',
      minify: true,
      entryPoints: [join(root, 'src/cli/main.ts')],
      outfile: join(folder, 'client.cjs'),
    }),
  ]);
  const texts = join(root, 'src/agents/built-in');
  if (existsSync(texts)) cpSync(texts, join(folder, 'built-in'), { recursive: true });
}

async function page() {
  const config = join(root, 'src/page/vite.config.ts');
  if (!existsSync(config)) return;
  const { build } = await import('vite');
  await build({ configFile: config, logLevel: 'warn' });
}

const shared = {
  bundle: true,
  platform: 'node',
  format: 'esm',
  target: 'node20',
  conditions: ['ulmira-source'],
  logLevel: 'warning',
};

/** The schema library brings its messages in sixty languages; a program loads one. */
const englishOnly = {
  name: 'english-only',
  setup: ({ onLoad }) =>
    onLoad({ filter: /zod[\\/]v4[\\/]locales[\\/]index\.js$/ }, () => ({
      contents: "export { default as en } from './en.js';",
    })),
};

const targets = { runtime, programs, page };
const chosen = process.argv.length > 2 ? process.argv.slice(2) : Object.keys(targets);
try {
  await Promise.all(chosen.map((name) => targets[name]()));
} catch (error) {
  if (!error.errors) throw error; // the compiler has printed what is wrong, and where
  process.exitCode = 1;
}
