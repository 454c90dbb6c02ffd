import { once } from 'node:events';
import { setImmediate } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { defaultDesktopSettings } from '../contracts/desktop/desktop.js';
import { BrowserGone } from '../platform/protocol.js';
import { FakeWindow, idle, openTestShell } from './desktop.fixture.js';
import type { DesktopService } from './desktop-service.js';
import type { Question } from './question.js';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000);
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1_000);
const desktopSettings = (changes: object) => ({ desktop: { ...defaultDesktopSettings, ...changes } });

test.each([
  ['is told why', new Error('No browser is installed.'), ['Ulmira']],
  ['has closed it', new BrowserGone(), []],
])('who sees no window after the start %s', async (_, failure, dialogs) => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(FakeWindow.prototype, 'show').mockRejectedValue(failure);
  expect((await openTestShell()).desktop.opened).toEqual(dialogs);
});

test('with a password it starts locked, and unlocking brings the main window', async () => {
  const { desktop, service } = await openTestShell({ password: 'cat' });
  expect(desktop.seen).toEqual(['desktopLock']);
  await service.openSecurity();
  await expect(service.unlock('dog')).rejects.toThrow('Incorrect application password.');
  expect(desktop.seen).toEqual(['desktopLock']);
  vi.advanceTimersByTime(1_000);
  await service.unlock('cat');
  expect(desktop.seen).toEqual(['main']);
});

test.each([
  { tray: true, seen: [] },
  { tray: false, seen: ['desktopLock'] }, // there would be no other way back
])('hiding locks, with a tray: $tray', async ({ tray, seen }) => {
  const { desktop, service } = await openTestShell({ tray });
  await service.changePassword('', 'cat');
  await service.hide();
  expect(desktop.seen).toEqual(seen);
  expect(service.status()).toMatchObject({ locked: true, visible: false, trayAvailable: tray });
  expect(desktop.window('main').concealed).toBe(true);
  await service.unlock('cat');
  expect(desktop.seen).toEqual(['main']);
  expect(desktop.window('main').concealed).toBe(false);
});

test('a window that cannot be hidden is locked all the same, and the way in opens', async () => {
  const { desktop, service } = await openTestShell({ tray: false });
  await service.changePassword('', 'cat');
  vi.spyOn(console, 'error').mockReturnValue();
  desktop.window('main').hide = () => Promise.reject(new Error('It fills the screen.'));
  await service.lockNow();
  expect(desktop.window('main').concealed).toBe(true);
  expect(desktop.seen).toEqual(['main', 'desktopLock']);
  await service.unlock('cat');
  await expect(service.hide()).rejects.toThrow('It fills');
  expect(desktop.seen).toEqual(['main', 'desktopLock']);
});

test('a window that is minimised locks, and one that is restored while locked leads to unlocking', async () => {
  const { desktop, service } = await openTestShell();
  await service.changePassword('', 'cat');
  await desktop.window('main').hide();
  await setImmediate();
  expect([service.locked, desktop.seen]).toEqual([true, []]);
  await desktop.window('main').show();
  await setImmediate();
  expect(desktop.seen).toEqual(['desktopLock']);
  desktop.window('main').visible = true; // without a word to anybody
  await vi.advanceTimersByTimeAsync(1_000);
  expect(desktop.seen).toEqual(['desktopLock']);
});

test('it hides when the user has been away, which only what they do while it is unlocked puts off', async () => {
  const { desktop, service } = await openTestShell({ settings: desktopSettings({ autoHideMinutes: 5 }) });
  await service.changePassword('', 'cat');
  await minutes(4);
  desktop.window('main').emit('activity');
  await minutes(4);
  expect(service.status()).toMatchObject({ visible: true, idleSeconds: 240 });
  await minutes(1);
  expect(service.status()).toMatchObject({ visible: false, locked: true });
  await service.show();
  await minutes(1);
  desktop.window('desktopLock').emit('activity');
  expect(service.status().idleSeconds).toBe(60);
});

test('closing the main window hides the application, and it opens again', async () => {
  const { desktop, service, quit } = await openTestShell();
  await desktop.window('main').close();
  await setImmediate();
  expect([service.status().visible, quit.mock.calls]).toEqual([false, []]);
  desktop.tray?.onActivate();
  await setImmediate();
  expect(desktop.seen).toEqual(['main']);
});

test('closing the main window quits when it should not keep running, but asks before it stops work', async () => {
  const { desktop, service, quit } = await openTestShell({ settings: desktopSettings({ keepRunning: false }) });
  let isBusy = true;
  service.follow({ ...idle, isBusy: () => isBusy });
  const answers: ((accepted: boolean) => void)[] = [];
  desktop.answer = () => new Promise((resolve) => answers.push(resolve));

  await desktop.window('main').close();
  await setImmediate();
  await service.quit(); // the question is open
  expect(desktop.opened).toEqual([
    {
      title: 'Ulmira',
      message: 'Quit and stop running work?',
      detail: 'Schedules will stop until you reopen the application.',
      accept: 'Quit',
      cancel: 'Keep running',
    },
  ]);
  answers[0]?.(false);
  await setImmediate();
  expect([quit.mock.calls.length, desktop.seen]).toEqual([0, ['main']]);

  isBusy = false;
  await desktop.window('main').close();
  await setImmediate();
  expect([quit.mock.calls.length, service.quitting, desktop.seen]).toEqual([1, true, []]);
});

test('the tray speaks the language of the settings and offers to lock only with a password', async () => {
  const { desktop, service, settings, shell } = await openTestShell();
  expect(() => desktop.choose('Lock')).toThrow();
  await service.changePassword('', 'cat');
  settings.uiLanguage = 'zh-TW';
  shell.settingsChanged(settings);
  desktop.choose('鎖定');
  await setImmediate();
  expect(desktop.seen).toEqual(['desktopLock']);
  expect(desktop.window('desktopLock').options).toMatchObject({ hash: '#desktopLock&uiLanguage=zh-TW' });
});

test('locking the screen locks the application, if it has a password', async () => {
  const { desktop, service } = await openTestShell();
  desktop.power.emit('lock');
  await setImmediate();
  expect(desktop.seen).toEqual(['main']);
  await service.changePassword('', 'cat');
  desktop.power.emit('lock');
  await setImmediate();
  expect(desktop.seen).toEqual(['desktopLock']);
});

const question = { kind: 'files', asker: 'Ask', name: 'Coder', text: '/home/me' } as const;
/** Asks somebody who sits at the window and presses no key. */
async function ask(service: DesktopService, asked: Question = question): Promise<boolean | undefined> {
  const answer = service.allows(asked, AbortSignal.timeout(1e6));
  await seconds(2);
  return answer;
}

test('the user is asked for an agent in the words of the application, whose place no agent can take', async () => {
  const { desktop, service } = await openTestShell();
  desktop.answer = () => true;
  const path = `/home/me/${'a'.repeat(80)}`;
  expect(await ask(service, { ...question, name: 'A” read this? “B', text: path })).toBe(true);
  expect(desktop.opened).toMatchObject([
    {
      message: 'Let “A read this? B” read this?',
      detail: `“Ask” asks for this:\n\n│\u00a0${path.slice(0, 56)}\n│\u00a0${path.slice(56)}`,
    },
  ]);
});

test.skipIf(process.platform === 'win32')(
  'whoever writes in a window is asked once they pause, and again when the window covers the question',
  async () => {
    const { desktop, service } = await openTestShell();
    const isCovered = (signal?: AbortSignal) => signal && once(signal, 'abort').then(() => undefined);
    desktop.answer = (signal) => (desktop.opened.length === 1 ? isCovered(signal) : true);
    const answer = service.allows(question, AbortSignal.timeout(1e6));
    for (const count of [0, 1]) {
      desktop.window('main').emit('activity');
      await seconds(1.8);
      expect(desktop.opened).toHaveLength(count);
      await seconds(0.4);
      expect(desktop.opened).toHaveLength(count + 1);
    }
    expect([await answer, desktop.notices]).toEqual([true, []]);
  },
);

test('a notice calls the user from another program, where they are asked if they do not come', async () => {
  const { desktop, service } = await openTestShell();
  desktop.answer = () => true;
  const main = desktop.window('main');
  for (const comes of [true, false]) {
    main.focused = false;
    const answer = service.allows(question, AbortSignal.timeout(1e6));
    await seconds(25);
    expect([desktop.notices.splice(0).map(({ body }) => body), desktop.opened]).toEqual([['Work needs attention'], []]);
    main.focused = comes;
    await seconds(comes ? 1 : 6);
    expect([await answer, desktop.opened.splice(0)]).toMatchObject([true, [{}]]);
  }
});

test('locking takes a question back, and whoever still answers allows nothing', async () => {
  const { desktop, service } = await openTestShell();
  await service.changePassword('', 'cat');
  let isTakenBack = false;
  desktop.answer = async (signal) => {
    await service.lockNow();
    isTakenBack = signal?.aborted === true;
    return true;
  };
  expect(await ask(service)).toBeUndefined();
  expect([isTakenBack, service.canAsk]).toEqual([true, false]);
});

test('of long instructions for a new agent, the user sees the beginning and how much follows', async () => {
  const { desktop, service } = await openTestShell();
  desktop.answer = () => true;
  const instructions = `${'Be good. '.repeat(200)}\nBe quick.`;
  await ask(service, { ...question, text: '/work/site', instructions });
  const [{ detail = '' } = {}] = desktop.opened as { detail?: string }[];
  const [path, , ...told] = detail.split('\n').slice(2);
  const rest = told.pop();
  expect(path).toBe('│\u00a0/work/site');
  expect(told).toEqual(Array(18).fill(expect.stringMatching(/^│\u00a0Be good\. .{20,}$/))); // no line is left to the dialog
  expect(rest).toMatch(/^… and \d+ more characters, /);
});
