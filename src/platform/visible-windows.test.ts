import { readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AppWindow, WindowEvents } from './desktop.js';
import { browserProfile } from './desktop-mode.js';
import { beginFirstBrowser } from './first-browser.js';
import { Lab } from './lab.fixture.js';
import { describeWith, photograph, startDisplay, xdotool } from './programs.fixture.js';

describeWith(['Xvfb', 'openbox', 'xdotool'], 'on a display', () => {
  let lab: Lab;
  beforeAll(async () => {
    await startDisplay();
    lab = await Lab.open({ headless: false });
  });
  afterAll(() => lab.close());

  const follow = (window: AppWindow) => {
    const events: string[] = [];
    for (const event of ['shown', 'hidden', 'focused', 'activity', 'closed'] as const) {
      window.on(event satisfies keyof WindowEvents, () => void events.push(event));
    }
    return events;
  };
  /** The titles of all windows on the display. */
  const titles = async () => {
    const ids = await xdotool('search', '--onlyvisible', '--name', '.+');
    return Promise.all(ids.split('\n').map((id) => xdotool('getwindowname', id)));
  };
  const press = async (...keys: string[]) => {
    for (const key of keys) {
      await xdotool('key', key);
      await wait(150); // the browser draws its menus and windows in its own time
    }
  };

  test('the browser shows no bar of its own above the page', async () => {
    const window = await lab.window();
    await wait(500); // it would come a moment later
    expect(await lab.run(window, () => outerHeight - innerHeight)).toBe(0);
    await window.close();
  });

  test('hiding minimises, showing restores, and each is told once', async () => {
    const window = await lab.window();
    const events = follow(window);
    for (const _ of [1, 2]) {
      await window.hide();
      await vi.waitFor(() => expect(window.visible).toBe(false));
      await window.show();
      await vi.waitFor(() => expect(window.focused).toBe(true));
    }
    expect(events).toEqual(['hidden', 'shown', 'focused', 'hidden', 'shown', 'focused']);
    await window.close();
  });

  test('a window that fills the screen can be hidden, and moved', async () => {
    const window = await lab.window();
    const fill = async () => {
      await xdotool('search', '--sync', '--onlyvisible', '--name', 'Lab', 'windowactivate', '--sync', 'key', 'F11');
      await vi.waitFor(async () => expect(await lab.run(window, () => outerWidth)).toBe(1600));
    };
    await fill();
    await window.hide();
    await vi.waitFor(() => expect(window.visible).toBe(false));
    await window.show();
    await fill();
    await window.move({ left: 100, top: 100, width: 700, height: 500 });
    await vi.waitFor(async () => expect(await lab.run(window, () => outerWidth)).toBe(700));
    await window.close();
  });

  test('keys and menus of the browser open no window of its own', async () => {
    const window = await lab.window();
    const events = follow(window);
    await vi.waitFor(async () => expect(await titles()).toEqual(['Lab']));
    await press('ctrl+n', 'ctrl+t', 'ctrl+shift+n', 'ctrl+h', 'ctrl+shift+Delete', 'F1');
    expect(events).toContain('activity');

    await lab.run(window, () => {
      document.body.innerHTML = '<a href="http://127.0.0.1:9/menu">Link</a>';
      document.querySelector('a')?.focus();
    });
    await press('Menu', 'Down', 'Return'); // "Open link in new tab"
    await vi.waitFor(() => expect(lab.addresses).toEqual(['http://127.0.0.1:9/menu']));
    await vi.waitFor(async () => expect(await titles()).toEqual(['Lab']));
    expect(events).not.toContain('hidden');
    await window.close();
  });

  test('a window opens again where it stood, as the first of the browser and as a later one', async () => {
    const place = { left: 300, top: 200, width: 700, height: 500 };
    // The window itself hears of a mere move only when something else happens.
    const placeOf = (window: AppWindow) =>
      lab.run(window, () => ({ left: screenX, top: screenY, width: outerWidth, height: outerHeight }));
    const first = await lab.window('moved');
    await vi.waitFor(async () => expect(await titles()).toEqual(['Lab']));
    await first.move(place);
    await vi.waitFor(async () => expect(await placeOf(first)).toEqual(place));
    await first.close();

    const second = await lab.window('moved');
    await vi.waitFor(async () => expect(await placeOf(second)).toEqual(place));
    const other = await lab.window('other');
    await photograph('two-windows');
    await second.close();
    const third = await lab.window('moved');
    await vi.waitFor(async () => expect(await placeOf(third)).toEqual(place));
    await Promise.all([other.close(), third.close()]);

    // The browser that was begun with the application dies before the page has told where its window stands.
    await lab.windows.close();
    await beginFirstBrowser(lab.folder, 'moved');
    await xdotool('search', '--sync', '--onlyvisible', '--name', 'Ulmira');
    const hasty = lab.windows.open({ name: 'moved', width: 800, height: 600 });
    await hasty.opened;
    const lock = await readlink(join(browserProfile(lab.folder), 'SingletonLock'));
    process.kill(Number(lock.split('-').at(-1)), 'SIGKILL');
    await vi.waitFor(() => expect(hasty.closed).toBe(true));
    const fourth = await lab.window('moved');
    await vi.waitFor(async () => expect(await placeOf(fourth)).toEqual(place));
    await fourth.close();
  });
});
