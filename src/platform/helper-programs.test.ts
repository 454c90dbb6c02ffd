import { chmod, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openHelperNotices } from './helper-notices.js';
import { scratch } from './programs.fixture.js';
import { openHelperTray } from './tray/helper-tray.js';

// Programs for macOS that this system refuses to start, as a Mac does where they are for another processor.
test.skipIf(process.platform === 'darwin')('a helper that cannot be started ends nothing', async () => {
  const icon = join(import.meta.dirname, '../../resources/trayTemplate.png');
  expect(await openHelperTray({ icon, tooltip: '', menu: [], onActivate: () => {} }, 'darwin')).toBeUndefined();

  const folder = await scratch();
  vi.stubEnv('PATH', folder);
  const notice = { title: '-rf "quoted" $(touch x)', body: 'Two\nlines' };
  const show = () =>
    new Promise((resolve) => {
      const listener = { onShown: () => {}, onClicked: () => resolve('clicked') };
      const rest = { onClosed: () => resolve('closed'), onFailed: () => resolve('failed') };
      openHelperNotices('darwin').show(notice, { ...listener, ...rest });
    });
  expect(await show()).toBe('failed'); // not even the system's own program is there

  const program = join(folder, 'osascript');
  await writeFile(program, `#!/bin/sh\nfor last; do :; done\nprintf %s "$last" > '${folder}/given'\n`);
  await chmod(program, 0o755);
  expect(await show()).toBe('closed');
  expect(JSON.parse(await readFile(join(folder, 'given'), 'utf8'))).toEqual(notice);
});
