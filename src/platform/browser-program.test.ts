import { expect, test } from 'vitest';
import { findBrowser } from './browser-program.js';

test('the chosen browser is taken, else the first that is installed, else the user learns what to do', async () => {
  const node = process.execPath;
  expect(await findBrowser(node, ['/missing'])).toBe(node);
  expect(await findBrowser('', ['/missing', node, '/bin/sh'])).toBe(node);
  await expect(findBrowser('/missing', [node])).rejects.toThrow('RURAVO_BROWSER names /missing');
  await expect(findBrowser('', ['/missing'])).rejects.toThrow(/none is installed\. Install one.*/);
});
