import { expect, test } from 'vitest';
import { tryBash } from './bash-availability.js';

const elsewhere = 'Confined Bash is currently provisioned for macOS only.';
const broken = 'The macOS Bash sandbox cannot start. Basic tools and voprascli remain available.';

test.each<[platform: string, reason: string | null]>([
  ['linux', elsewhere],
  ['win32', elsewhere],
  ['darwin', process.platform === 'darwin' ? null : broken],
])('%s says why there is no Bash', async (platform, reason) => {
  expect(await tryBash(platform)).toEqual({ available: reason === null, platform, reason });
});
