import { writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { runInNewContext } from 'node:vm';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { describeWith, scratch, startDisplay, xdotool } from '../programs.fixture.js';
import { kdialog } from './kdialog.js';
import { osascript } from './osascript.js';
import { powershell } from './powershell.js';
import { SystemDialogs } from './system-dialogs.js';
import { zenity } from './zenity.js';

const question = {
  title: 'Ulmira',
  message: 'Quit <b>& stop</b>?',
  detail: 'C:\\new',
  accept: 'Quit',
  cancel: 'Keep running',
};

let folder: string;
beforeAll(async () => {
  folder = await scratch();
});

test('where no dialog can be shown, the caller learns it and the user reads why', async () => {
  const said: string[] = [];
  const say = (line: string) => void said.push(line);
  expect(await new SystemDialogs(false, say).confirm(question)).toBeUndefined();
  const none = new SystemDialogs(true, say, [{ ...zenity, program: '/missing' }]);
  await expect(none.save({ path: 'a.html' })).rejects.toMatchObject({ code: 'no-dialog-program' });
  expect(await none.confirm(question)).toBeUndefined();
  await none.tell('Cannot open saved settings', 'Repair the file.');
  expect(said.join('\n')).toMatch(/sudo apt install zenity\nCannot open saved settings: Repair the file\.$/);
});

test('a dialog that fails is told, and is not one that was cancelled', async () => {
  const canceled = 'execution error: Error: User canceled. (-128)';
  for (const [program, complaint, exitCode, answer] of [
    [osascript, canceled, 1, null],
    [osascript, "execution error: Error: Can't convert types. (-1700)", 1, "Can't convert types"],
    [zenity, '', 1, null],
    [zenity, 'This option is not available', 255, 'This option is not available'],
    [zenity, 'Gtk-WARNING: cannot open display: :9', 1, 'cannot open display'],
    [powershell, '', 3, null],
    [powershell, 'Cannot find type', 1, 'Cannot find type'],
  ] as const) {
    const path = join(folder, 'program');
    await writeFile(path, `#!/bin/sh\necho "${complaint}" >&2\nexit ${exitCode}\n`, { mode: 0o755 });
    const said: string[] = [];
    const dialogs = new SystemDialogs(true, (line) => void said.push(line), [{ ...program, program: path }]);
    const saved = await dialogs.save({ path: 'a.html' }).catch(({ message }) => message);
    expect(saved).toEqual(answer && expect.stringContaining(answer));
    expect(await dialogs.confirm(question)).toBe(answer ? undefined : false);
    expect(said.join()).toContain(answer ?? '');
  }
});

test('a question that is taken back goes away, and nobody is told', async () => {
  const path = join(folder, 'patient');
  await writeFile(path, '#!/bin/sh\nsleep 60\n', { mode: 0o755 });
  const said: string[] = [];
  const dialogs = new SystemDialogs(true, (line) => void said.push(line), [{ ...zenity, program: path }]);
  expect([await dialogs.confirm(question, AbortSignal.timeout(100)), said]).toEqual([undefined, []]);
});

test('macOS is given the proposed place as one of its paths', () => {
  const { args } = osascript.save({ path: '/Users/me/Sums "May".html' });
  const [script, given] = args.slice(-2);
  const app = { activate: () => {}, chooseFileName: (options: object) => JSON.stringify(options) };
  const surroundings = { Application: { currentApplication: () => app }, Path: (path: string) => ({ path }) };
  const run = runInNewContext(`(${script})`, surroundings);
  expect(JSON.parse(JSON.parse(run([given])))).toEqual({
    defaultName: 'Sums "May".html',
    defaultLocation: { path: '/Users/me' },
  });
});

const display = ['Xvfb', 'openbox', 'xdotool'];
describeWith(display, 'on a display', () => {
  beforeAll(startDisplay);

  for (const program of [zenity, kdialog]) {
    describeWith([program.program], program.program, () => {
      const dialogs = new SystemDialogs(true, () => {}, [program]);

      test('a question is answered with the careful button when in doubt', async () => {
        for (const [keys, answer] of [
          [['Return'], false],
          [['Escape'], false],
          [['Tab', 'Return'], true],
        ] as const) {
          const [accepted] = await Promise.all([dialogs.confirm(question), press('Ulmira', ...keys)]);
          expect(accepted, keys.join()).toBe(answer);
        }
      });

      test('a question is shown also where the language of the user is not installed', async () => {
        vi.stubEnv('LC_ALL', 'xx_XX.UTF-8');
        onTestFinished(() => void vi.stubEnv('LC_ALL', undefined)); // the display stays
        const asked = { ...question, message: 'Let “Notes” read this?' };
        expect((await Promise.all([dialogs.confirm(asked), press('Ulmira', 'Tab', 'Return')]))[0]).toBe(true);
      });

      test('whoever closes a question by force has not accepted', async () => {
        const answer = dialogs.confirm(question);
        await xdotool('search', '--sync', '--onlyvisible', '--name', 'Ulmira', 'windowkill');
        expect(await answer).toBe(false);
        const killed = dialogs.confirm(question);
        const pid = await xdotool('search', '--sync', '--onlyvisible', '--name', 'Ulmira', 'getwindowpid');
        process.kill(Number(pid), 'SIGKILL');
        expect(await killed).toBe(false);
      });

      test('a name is proposed and given back as it is, whatever is in it', async () => {
        const path = join(folder, '-rf $(touch x); "quoted" & <b>.html');
        const proposed = program === kdialog ? path.replaceAll('"', "'") : path;
        const options = { path, title: 'Save output as', filter: { name: 'Report', extension: 'html' } };
        expect((await Promise.all([dialogs.save(options), press('Save', 'Return')]))[0]).toBe(proposed);
        expect((await Promise.all([dialogs.save(options), press('Save', 'Escape')]))[0]).toBeNull();
        const bare = await Promise.all([dialogs.save({ ...options, path: 'a.html' }), press('Save', 'Return')]);
        expect(bare[0]).toBe(join(homedir(), 'a.html'));
      });
    });
  }
});

test('several files are told apart, whatever is in their names', () => {
  const paths = ['/tmp/-rf $(touch x); "quoted" #1.txt', "/tmp/two\nlines | 'more'.txt"];
  // As the programs write them.
  const written = [
    [zenity, `${paths.join('//')}\n`],
    [kdialog, `file:///tmp/-rf $(touch x); %22quoted%22 %231.txt\nfile:///tmp/two%0Alines | 'more'.txt\n`],
  ] as const;
  for (const [program, output] of written) {
    const { read } = program.pick({ kind: 'file', many: true });
    expect(read(output, 0)).toEqual(paths);
    expect(read('', 1)).toEqual([]);
  }
});

/** Presses keys as soon as a dialog is there and hears them. */
async function press(title: string, ...keys: string[]): Promise<void> {
  await vi.waitFor(
    () => xdotool('search', '--sync', '--onlyvisible', '--name', title, 'windowactivate', '--sync'),
    10_000,
  );
  for (const key of keys) {
    await wait(300);
    await xdotool('key', key);
  }
}
