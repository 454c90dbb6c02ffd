// Runs the tests (all, or those whose path holds one of the words given) and closes with their count.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, realpathSync, rmSync, statfsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

/** The tests save thousands of files and wait until each is on its disk, which takes no time where that is memory. */
function temporaryFolder() {
  try {
    const { bavail, bsize } = statfsSync('/dev/shm');
    const runsPrograms = !/^\S+ \/dev\/shm \S+ \S*\bnoexec\b/m.test(readFileSync('/proc/mounts', 'utf8'));
    if (runsPrograms && bavail * bsize > 4 * 2 ** 30) return '/dev/shm';
  } catch {
    // not on this system
  }
  return tmpdir();
}

process.on('SIGINT', () => {}); // ends the tests; what they leave is still to be removed
const scratch = realpathSync(mkdtempSync(join(temporaryFolder(), 'ulmira-'))); // on a Mac, a link leads to it
const report = join(scratch, 'report.json');
const run = spawnSync(
  process.execPath,
  [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
    ...process.argv.slice(2),
  ],
  {
    cwd: resolve(import.meta.dirname, '..'),
    stdio: 'inherit',
    env: { ...process.env, TMPDIR: scratch, ULMIRA_BUILT: scratch, ULMIRA_PREPARED: '1' },
  },
);
let failed = run.status !== 0;
try {
  const { numPassedTests, numFailedTests, numPendingTests, testResults } = JSON.parse(readFileSync(report, 'utf8'));
  // A file that cannot be loaded runs no test and is a failure all the same.
  const unloaded = testResults.filter((file) => file.status === 'failed' && file.assertionResults.length === 0).length;
  failed ||= numFailedTests + unloaded > 0;
  const skipped = numPendingTests ? `, ${numPendingTests} skipped` : '';
  console.log(`${numPassedTests} passed, ${numFailedTests + unloaded} failed${skipped}`);
} catch (error) {
  failed = true;
  console.error(`The tests left no report: ${error.message}`);
} finally {
  rmSync(scratch, { recursive: true, force: true, maxRetries: 5 });
}
process.exitCode = failed ? 1 : 0;
