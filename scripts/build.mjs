// Builds the programs into dist/. Names on the command line (runtime, programs, page) choose what; none means all.
import { createHash } from 'node:crypto';
import { cpSync, existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join, relative, resolve } from 'node:path';

const root = resolve(import.meta.dirname, '..');
const manifest = (folder) => JSON.parse(readFileSync(join(root, folder, 'package.json'), 'utf8'));

const targets = {
  /** The agent runtime, in a folder that can be taken elsewhere with its packages. */
  runtime: () =>
    replaceFolder('packages/pi-runtime/dist', (outdir) => {
      const entries = Object.values(manifest('packages/pi-runtime').exports);
      const files = entries.map((entry) => [entry.default.replace(/^\.\/dist\/|\.js$/g, ''), entry['ulmira-source']]);
      const programs = threads('packages/pi-runtime');
      return buildModules('packages/pi-runtime', { ...Object.fromEntries(files), ...programs }, outdir);
    }),

  programs: () =>
    replaceFolder('dist/programs', async (outdir) => {
      const { host, worker, ...others } = programs;
      // Those that start most often share nothing with the rest: they are read from ten files instead of sixty.
      await Promise.all([
        buildModules('.', { host }, outdir),
        buildModules('.', { worker }, outdir),
        buildModules('.', { ...others, ...threads('.'), ...extensions() }, outdir),
        buildClient(join(outdir, 'client.cjs')),
      ]);
      cpSync(join(root, 'src/agents/built-in'), join(outdir, 'built-in'), { recursive: true });
      cpSync(join(root, shipped, 'package.json'), join(outdir, basename(shipped), 'package.json'));
      rmSync(join(root, 'dist/compiled'), { recursive: true, force: true }); // what Node has kept of the last build
    }),

  page: async () => {
    const { build } = await import('vite');
    const options = {
      chunkSizeWarningLimit: Number.POSITIVE_INFINITY, // the page comes from this computer, where a large file costs nothing
      rolldownOptions: { checks: { bundlerTimings: false } }, // on a slow computer it would advise users of the first start
    };
    await build({ configFile: join(root, 'src/page/vite.config.ts'), logLevel: 'warn', build: options });
  },
};

const programs = {
  host: './src/host/main.ts',
  worker: './src/worker/main.ts',
  'pi-runtime-probe': './src/worker/pi-runtime-probe.ts',
  'database-statement': './src/connections/databases/database-statement.ts',
};

/** The plug-in that comes with the application: a package of its own, which agents load from its folder. */
const shipped = 'src/skills/plugins/web-access';
const extensions = () =>
  Object.fromEntries(
    readdirSync(join(root, shipped, 'extensions')).map((file) => [
      join(basename(shipped), 'extensions', basename(file, '.ts')),
      `./${shipped}/extensions/${file}`,
    ]),
  );

/** Each `name.thread.ts` is a program that the others start in a thread. They find it beside themselves, by its name. */
const threads = (folder) =>
  Object.fromEntries(
    readdirSync(join(root, folder, 'src'), { recursive: true })
      .filter((file) => file.endsWith('.thread.ts'))
      .map((file) => [basename(file, '.ts'), `./src/${file}`]),
  );

/** Fills a folder aside and moves it into place, so that a failed build leaves the last good one. */
async function replaceFolder(folder, fill) {
  const place = join(root, folder);
  const fresh = `${place}.${process.pid}`;
  try {
    await fill(fresh);
    rmSync(place, { recursive: true, force: true, maxRetries: 10 });
    moveOver(fresh, place);
  } finally {
    rmSync(fresh, { recursive: true, force: true });
  }
}

/** On Windows a virus scanner looks at new files for a moment, and nobody can move their folder meanwhile. */
function moveOver(staged, place, tries = 1) {
  try {
    renameSync(staged, place);
  } catch (error) {
    if (process.platform !== 'win32' || tries === 20) throw error;
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20 * tries);
    moveOver(staged, place, tries + 1);
  }
}

/** Packages that go into the programs, which spares every start the reading of a hundred small files. */
const bundled = ['zod', 'yaml', 'imapflow', 'mailparser', 'nodemailer'];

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
    plugins: [englishOnly, runtimeParts, facts],
    // Some bundled packages are CommonJS and ask for Node's modules with require.
    banner: {
      js: "import { createRequire as ulmiraRequire } from 'node:module'; const require = ulmiraRequire(import.meta.url);",
    },
  });
}

/** CommonJS in one small file starts soonest, and the client does little else than start. */
async function buildClient(outfile) {
  const { build } = await import('esbuild');
  await build({
    ...shared,
    entryPoints: [join(root, 'src/cli/main.ts')],
    outfile,
    format: 'cjs',
    minify: true,
    plugins: [facts],
  });
}

/**
 * A module `*.facts.ts` works out values from the contracts of all operations. That happens here, and the programs get the
 * values alone: they start without the schemas.
 */
const facts = {
  name: 'facts',
  setup: ({ onLoad }) =>
    onLoad({ filter: /\.facts\.ts$/ }, async ({ path }) => {
      const { build } = await import('esbuild');
      const { outputFiles } = await build({ ...shared, entryPoints: [path], format: 'esm', write: false });
      const module = `data:text/javascript;base64,${Buffer.from(outputFiles[0].contents).toString('base64')}`;
      const parsed = (value) => `/* @__PURE__ */ JSON.parse(${JSON.stringify(JSON.stringify(value))})`; // read sooner than code
      const values = Object.entries(await import(module));
      return { contents: values.map(([name, value]) => `export const ${name} = ${parsed(value)};`).join('\n') };
    }),
};

/**
 * Parts of the runtime that the application needs at its start go into its own programs. From the package, they would bring
 * second copies of what they load.
 */
const runtimeParts = {
  name: 'runtime-parts',
  setup: ({ onResolve }) =>
    onResolve({ filter: /^@ulmira\/pi-runtime\/(frontmatter|programs)$/ }, ({ path }) => {
      const { exports } = manifest('packages/pi-runtime');
      const part = path.replace('@ulmira/pi-runtime', '.');
      return { path: join(root, 'packages/pi-runtime', exports[part]['ulmira-source']) };
    }),
};

/** The schema library brings its messages in sixty languages; a program loads one. */
const englishOnly = {
  name: 'english-only',
  setup: ({ onLoad }) =>
    onLoad({ filter: /zod[\\/]v4[\\/]locales[\\/]index\.js$/ }, () => ({
      contents: "export { default as en } from './en.js';",
    })),
};

/** Tells this build from others: what agents have shown in a test holds for the code that they ran with. */
function nameCode() {
  const folders = ['dist/programs', 'packages/pi-runtime/dist'].map((folder) => join(root, folder));
  if (!folders.every((folder) => existsSync(folder))) return; // the other half is built next
  const hash = createHash('sha256');
  for (const folder of folders) {
    const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
    const paths = files.map(({ parentPath, name }) => relative(folder, join(parentPath, name)));
    for (const path of paths.filter((path) => path !== codeVersion).sort()) {
      hash
        .update(`${path}\0`)
        .update(readFileSync(join(folder, path)))
        .update('\0');
    }
  }
  writeFileSync(join(root, 'dist/programs', codeVersion), hash.digest('hex'));
}
const codeVersion = 'code-version';

const chosen = process.argv.length > 2 ? process.argv.slice(2) : Object.keys(targets);
try {
  await Promise.all(chosen.map((name) => targets[name]()));
  if (chosen.some((name) => name !== 'page')) nameCode();
} catch (error) {
  if (!error.errors) throw error; // the compiler has printed what is wrong, and where
  process.exitCode = 1;
}
