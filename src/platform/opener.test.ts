import { mkdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { zipSync } from 'fflate';
import { beforeAll, expect, test, vi } from 'vitest';
import { openFile, openWebPage, revealFile } from './opener.js';
import { describeWith, scratch } from './programs.fixture.js';

test('what could be read as an option or start a program is refused', async () => {
  for (const path of ['-rf', 'notes.txt', '']) await expect(openFile(path)).rejects.toMatchObject({ code: 'refused' });
  for (const address of ['file:///etc/passwd', 'javascript:alert(1)', 'mailto:a@example.com', 'ssh://host']) {
    await expect(openWebPage(address)).rejects.toMatchObject({ code: 'refused' });
  }
});

// The desktop of a user whose only application writes down what it is given.
describeWith(['xdg-mime'], 'on a Linux desktop', () => {
  let home: string;
  beforeAll(async () => {
    home = await scratch();
    const types = ['text/plain', 'inode/directory', 'x-scheme-handler/https'];
    const files = {
      '.local/share/applications/viewer.desktop': `[Desktop Entry]\nType=Application\nName=Viewer\nExec=${home}/viewer %u\n`,
      '.config/mimeapps.list': `[Default Applications]\n${types.map((type) => `${type}=viewer.desktop\n`).join('')}`,
      viewer: `#!/bin/sh\nprintf '%s\\n' "$#" "$1" >> '${home}/seen'\n`,
    };
    for (const [name, text] of Object.entries(files)) {
      await mkdir(dirname(join(home, name)), { recursive: true });
      await writeFile(join(home, name), text, { mode: 0o755 });
    }
    const env = { HOME: home, DISPLAY: ':0', BROWSER: '/bin/false', XDG_CONFIG_HOME: '', XDG_DATA_HOME: '' };
    for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value);
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', undefined);
  });

  test('a file, its folder and a web page reach the application as they are', async () => {
    const path = join(home, `-rf $(touch x) 'one' "two" & three.txt`);
    await writeFile(path, 'text');
    await openFile(path);
    await revealFile(path);
    await openWebPage('https://example.com/?a=%27b%27&c=$(d)');
    const seen = ['1', path, '1', home, '1', 'https://example.com/?a=%27b%27&c=$(d)', ''];
    const lines = async () => (await readFile(join(home, 'seen'), 'utf8')).split('\n');
    // Which of them runs first is up to the system.
    await vi.waitFor(async () => expect((await lines()).toSorted()).toEqual(seen.toSorted()));
  });

  test('what no application can open is told', async () => {
    await expect(openFile(join(home, 'missing.txt'))).rejects.toMatchObject({ code: 'not-opened' });
  });

  test('no browser gets a document for which there is no program', async () => {
    vi.stubEnv('BROWSER', '/bin/true');
    vi.stubEnv('XDG_DATA_DIRS', home); // where no program is installed, but types are known
    await symlink('/usr/share/mime', join(home, 'mime'));
    const path = join(home, 'letter.docx');
    await writeFile(path, zipSync({}));
    await expect(openFile(path)).rejects.toMatchObject({ code: 'not-opened' });
  });
});
