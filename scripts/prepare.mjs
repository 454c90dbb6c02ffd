// Makes a fresh clone ready to run: packages, programs, and what the system itself must provide.
// Uses nothing but Node, and costs a start where nothing changed a few milliseconds.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { findMissing, installMissing } from './system-packages.mjs';

const root = resolve(import.meta.dirname, '..');
const path = (...parts) => join(root, ...parts);
const say = (text) => process.stderr.write(`${text}\n`);

function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    stdio: ['ignore', 'inherit', 'inherit'],
    ...options,
  });
  if (error || status !== 0) {
    say(
      `«${[command, ...args].join(' ')}» failed${error ? `: ${error.message}` : ''}. Mend what it says above, then start again.`,
    );
    process.exit(1);
  }
}

/** Two starts at once must not build into the same folder. The lock of a process that died does not count. */
function holdLock(file) {
  mkdirSync(dirname(file), { recursive: true });
  for (;;) {
    try {
      writeFileSync(file, String(process.pid), { flag: 'wx' });
      const release = () => rmSync(file, { force: true });
      process.on('exit', release);
      return release;
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
      if (!isAlive(file)) rmSync(file, { force: true });
      else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100);
    }
  }
}

function isAlive(file) {
  try {
    return process.kill(Number(readFileSync(file, 'utf8')), 0);
  } catch {
    return false; // the process is gone, or its lock is
  }
}

/** Runs `work` unless `state` is still what it was when the work last succeeded. */
function whenChanged(stamp, state, work) {
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === state) return false;
  work();
  mkdirSync(dirname(stamp), { recursive: true });
  writeFileSync(stamp, state);
  return true;
}

/** Names, sizes and times of all source files below the folders given. */
function sources(folders) {
  const hash = createHash('sha256').update(process.version);
  const visit = (folder) => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const file = join(folder, entry.name);
      if (entry.isDirectory()) {
        if (entry.name !== 'node_modules' && entry.name !== 'dist') visit(file);
      } else if (!/\.test\.tsx?$/.test(entry.name)) {
        const { size, mtimeMs } = statSync(file);
        hash.update(`${file}\0${size}\0${mtimeMs}\n`);
      }
    }
  };
  for (const folder of folders) if (existsSync(path(folder))) visit(path(folder));
  return hash.digest('hex');
}

const targets = {
  runtime: ['packages/pi-runtime', 'scripts'],
  programs: [
    'src/agents',
    'src/cli',
    'src/connections',
    'src/contracts',
    'src/host',
    'src/improvement',
    'src/kernel',
    'src/network',
    'src/ontology',
    'src/outputs',
    'src/platform',
    'src/runtime',
    'src/skills',
    'src/worker',
    'scripts',
  ],
  page: ['src/page', 'src/contracts', 'scripts'],
};

const lock = createHash('sha256')
  .update(readFileSync(path('package-lock.json')))
  .update(process.version)
  .digest('hex');
whenChanged(path('node_modules', '.installed'), lock, () => {
  say('Installing packages…');
  const how = existsSync(path('node_modules', '.installed')) ? ['install', '--no-save'] : ['ci'];
  run('npm', [...how, '--no-audit', '--no-fund', '--loglevel=error'], { shell: process.platform === 'win32' });
});

const findStale = () =>
  Object.entries(targets)
    .map(([name, folders]) => ({ name, state: `${lock}${sources(folders)}`, stamp: path('dist', 'stamps', name) }))
    .filter(({ state, stamp }) => !existsSync(stamp) || readFileSync(stamp, 'utf8') !== state);

if (findStale().length) {
  const release = holdLock(path('dist', 'stamps', 'building'));
  const stale = findStale(); // another start may have built it meanwhile
  if (stale.length) {
    say(`Building ${stale.map(({ name }) => name).join(', ')}…`);
    run(process.execPath, [path('scripts', 'build.mjs'), ...stale.map(({ name }) => name)]);
    for (const { state, stamp } of stale) writeFileSync(stamp, state);
  }
  release();
}

const missing = findMissing({ forTests: process.argv.includes('--for-tests') });
if (missing.length) installMissing(missing, { say });
