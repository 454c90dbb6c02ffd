// Builds the programs into dist/. Names on the command line (runtime, programs, page) choose what; none means all.
import { cpSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';

const root = resolve(import.meta.dirname, '..');
const manifest = (folder) => JSON.parse(readFileSync(join(root, folder, 'package.json'), 'utf8'));

const targets = {
  /** The agent runtime, in a folder that can be taken elsewhere with its packages. */
  runtime: () =>
    replaceFolder('packages/pi-runtime/dist', (outdir) => {
      const entries = Object.values(manifest('packages/pi-runtime').exports);
      const files = entries.map((entry) => [entry.default.replace(/^\.\/dist\/|\.js$/g, ''), entry['ulmira-source']]);
      return buildModules('packages/pi-runtime', Object.fromEntries(files), outdir);
    }),

  programs: () =>
    replaceFolder('dist/programs', async (outdir) => {
      await Promise.all([
        buildModules('.', { host: './src/host/main.ts', worker: './src/worker/main.ts' }, outdir),
        buildClient(join(outdir, 'client.cjs')),
      ]);
      cpSync(join(root, 'src/agents/built-in'), join(outdir, 'built-in'), { recursive: true });
    }),

  page: async () => {
    const { build } = await import('vite');
    // The page comes from this computer, where a large file costs nothing.
    const options = { chunkSizeWarningLimit: Number.POSITIVE_INFINITY };
    await build({ configFile: join(root, 'src/page/vite.config.ts'), logLevel: 'warn', build: options });
  },
};

/** Filled aside and moved into place, so that a failed build leaves the last good one. */
async function replaceFolder(folder, fill) {
  const place = join(root, folder);
  const fresh = `${place}.${process.pid}`;
  try {
    await fill(fresh);
    rmSync(place, { recursive: true, force: true });
    renameSync(fresh, place);
  } finally {
    rmSync(fresh, { recursive: true, force: true });
  }
}

/** These go into the programs, which spares every start the reading of a hundred small files. */
const bundled = ['zod', 'yaml'];

const shared = {
  bundle: true,
  platform: 'node',
  target: 'node20',
  conditions: ['ulmira-source'],
  logLevel: 'warning',
};

/** Builds the entries of a package, which share what they have in common. Its other packages stay where npm puts them. */
async function buildModules(folder, entryPoints, outdir) {
  const { build } = await import('esbuild');
  await build({
    ...shared,
    absWorkingDir: join(root, folder),
    entryPoints,
    outdir,
    format: 'esm',
    splitting: true,
    chunkNames: 'parts/[name]-[hash]',
    external: Object.keys(manifest(folder).dependencies).filter((name) => !bundled.includes(name)),
    plugins: [englishOnly],
    // Some bundled packages are CommonJS and ask for Node's modules with require.
    banner: {
      js: "import { createRequire as ulmiraRequire } from 'node:module'; const require = ulmiraRequire(import.meta.url);",
    },
  });
}

/** CommonJS in one small file starts soonest, and the client does little else than start. */
async function buildClient(outfile) {
  const { build } = await import('esbuild');
  await build({ ...shared, entryPoints: [join(root, 'src/cli/main.ts')], outfile, format: 'cjs', minify: true });
}

/** The schema library brings its messages in sixty languages; a program loads one. */
const englishOnly = {
  name: 'english-only',
  setup: ({ onLoad }) =>
    onLoad({ filter: /zod[\\/]v4[\\/]locales[\\/]index\.js$/ }, () => ({
      contents: "export { default as en } from './en.js';",
    })),
};

const chosen = process.argv.length > 2 ? process.argv.slice(2) : Object.keys(targets);
try {
  await Promise.all(chosen.map((name) => targets[name]()));
} catch (error) {
  if (!error.errors) throw error; // the compiler has printed what is wrong, and where
  process.exitCode = 1;
}
