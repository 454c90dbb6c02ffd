// Measures what the user waits for, each path beside a baseline of the same moment. Nothing fails on a slow day.
import { startVitest } from 'vitest/node';

process.env.ULMIRA_PREPARED = '1';
const vitest = await startVitest('test', process.argv.slice(2), {
  include: ['tests/bench/*.bench.ts'],
  disableConsoleIntercept: true,
  fileParallelism: false,
  testTimeout: 0,
  watch: false,
});
await vitest.close();
