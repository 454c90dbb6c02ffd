import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppWindow } from './desktop.js';
import { Lab } from './lab.fixture.js';

/** What the page notes before anything else, and then draws. */
const script = `
  const place = document.getElementById('place');
  globalThis.first = [place.innerHTML, ruravo.ask('begun'), ruravo.ask('name')];
  place.innerHTML = '<p>Bar</p><p>Text</p>';
`;

let lab: Lab;
let main: AppWindow;
beforeAll(async () => {
  lab = await Lab.open();
  await writeFile(
    join(lab.folder, 'index.html'),
    '<html lang="de"><div id="place"></div><script type="module" src="/lab.js"></script>',
  );
  // What is asked ahead gets no answer here. The browser may even lose the question.
  const hasBegun = () => lab.calls.some(({ args }) => args[0] === 'begun');
  lab.answer = async (asked) => (hasBegun() ? asked : new Promise(() => {}));
  await writeFile(join(lab.folder, 'lab.js'), script + (await readFile(join(lab.folder, 'lab.js'))));
  main = lab.windows.open({
    ...{ name: 'main', width: 800, height: 600 },
    firstCalls: [['ask', 'name']],
    firstLook: { container: '#place', part: 'p' },
  });
  await lab.ready(main);
});
afterAll(() => lab.close());

const first = () => lab.run(main, () => Promise.all(Reflect.get(globalThis, 'first')));

test('what is asked before the page runs holds nobody up when it is lost', async () => {
  expect(await first()).toEqual(['', 'begun', 'name']);
});

test('until the page has drawn itself, its window shows the part that it showed before, and takes no clicks', async () => {
  await lab.run(main, () => void dispatchEvent(new Event('blur')));
  await lab.leave(main);
  expect(await first()).toEqual(['<p lang="de" inert="">Bar</p>', 'begun', 'name']);
});
