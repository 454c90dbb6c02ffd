// Makes a fresh clone ready to run: packages, programs, and what the system itself must provide.
// Uses nothing but Node, and costs a start where nothing changed a few milliseconds. `--for-tests` brings what tests need
// too, `--for-checks` only the packages.
import './node-version.cjs';
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { findMissing, installMissing } from './system-packages.mjs';

const root = resolve(import.meta.dirname, '..');
const path = (...parts) => join(root, ...parts);
const say = (text) => process.stderr.write(`${text}\n`);

/** Waits for the program also after Ctrl+C: npm then takes back what it has installed, and must not do so in the next start. */
function run(command, args, options = {}) {
  const stay = () => {};
  process.on('SIGINT', stay);
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    stdio: ['ignore', 'inherit', 'inherit'],
    ...options,
  });
  process.off('SIGINT', stay);
  if (error || status !== 0) {
    const reason = error ? `: ${error.message}` : '';
    say(`«${[command, ...args].join(' ')}» failed${reason}. Mend what it says above, then start again.`);
    process.exit(1);
  }
}

/** Keeps other starts out while this one installs and builds. The lock of a process that died does not count. */
function holdLock(file) {
  mkdirSync(dirname(file), { recursive: true });
  for (let told = false; ; ) {
    try {
      writeFileSync(file, String(process.pid), { flag: 'wx' });
      process.on('exit', () => rmSync(file, { force: true }));
      return;
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
      if (!isAlive(file)) rmSync(file, { force: true });
      else {
        if (!told) say(`Another start is at work, and this one waits for it. If there is none, remove ${file}`);
        told = true;
        Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100);
      }
    }
  }
}

function isAlive(file) {
  try {
    const id = Number(readFileSync(file, 'utf8'));
    return id !== process.pid && process.kill(id, 0); // in a container, each start can have the same
  } catch {
    return false; // the process is gone, or its lock is
  }
}

/** Names, sizes and times of all source files below the folders given. */
function sources(folders) {
  const hash = createHash('sha256');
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
  for (const folder of folders) visit(path(folder));
  return hash.digest('hex');
}

/** Each piece of work leaves a stamp that tells from what it was done. */
const isStale = ({ stamp, state }) => !existsSync(stamp) || readFileSync(stamp, 'utf8') !== state;
const done = ({ stamp, state }) => {
  mkdirSync(dirname(stamp), { recursive: true });
  writeFileSync(stamp, state);
};

const lock = createHash('sha256')
  .update(readFileSync(path('package-lock.json')))
  .update(process.version)
  .digest('hex');
const forTests = process.argv.includes('--for-tests');
const forChecks = process.argv.includes('--for-checks');

/** Whoever only starts the application is spared a third of the packages, and in the others what only developers read. */
const toRun = { stamp: path('node_modules', '.installed'), state: lock };
const toDevelop = { stamp: path('node_modules', '.installed-all'), state: lock };
const packages = forTests || forChecks ? toDevelop : toRun;

/** Source maps, types and manuals are a third of all that packages bring. Licences stay. */
function lighten(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const file = join(folder, entry.name);
    if (entry.isDirectory()) lighten(file);
    else if (/\.(map|[cm]?tsx?|md)$/.test(entry.name) && !/licen[cs]e|notice/i.test(entry.name)) rmSync(file);
  }
}

const inSource = readdirSync(path('src')).map((name) => `src/${name}`);
const targets = {
  runtime: ['packages/pi-runtime', 'scripts'],
  programs: [...inSource.filter((folder) => folder !== 'src/page'), 'scripts'],
  page: ['src/page', 'src/contracts', 'scripts'],
};
const findStale = () =>
  Object.entries(forChecks ? {} : targets)
    .map(([name, folders]) => ({ name, stamp: path('dist', 'stamps', name), state: lock + sources(folders) }))
    .filter(isStale);

if (isStale(packages) || findStale().length) {
  holdLock(path('dist', 'stamps', 'preparing'));
  // Another start may have done some of it meanwhile.
  if (isStale(packages)) {
    say('Installing packages…');
    const all = packages === toDevelop || existsSync(toDevelop.stamp);
    // What was left out of a package comes back only with the whole package.
    const how = existsSync((all ? toDevelop : toRun).stamp) ? ['install', '--no-save'] : ['ci'];
    const which = all ? [] : ['--omit=dev'];
    const quiet = ['--no-audit', '--no-fund', '--loglevel=error'];
    // On Windows only a shell starts npm, and Node warns of arguments that a shell would get one by one.
    run(['npm', ...how, ...which, ...quiet].join(' '), [], { shell: true });
    if (!all) lighten(path('node_modules'));
    done(toRun);
    if (all) done(toDevelop);
  }
  const stale = findStale();
  if (stale.length) {
    say(`Building ${stale.map(({ name }) => name).join(', ')}…`);
    run(process.execPath, [path('scripts', 'build.mjs'), ...stale.map(({ name }) => name)]);
    stale.forEach(done);
  }
}

if (!forChecks) installMissing(findMissing({ forTests }), { say });
