import { beforeAll, expect, test, vi } from 'vitest';
import { Bus, type BusInterface } from './bus.js';
import type { TrayEntry } from './desktop.js';
import { openNotices } from './notices.js';
import { SystemPower } from './power.js';
import { describeWith, startBus } from './programs.fixture.js';
import { openTray } from './tray/open-tray.js';

const daemon = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

// The tests play the other side: the panel, the notification daemon and the session manager of a desktop.
describeWith(['dbus-daemon'], 'on a Linux desktop', () => {
  let desktop: Bus;

  beforeAll(async () => {
    const address = await startBus();
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address);
    vi.stubEnv('DBUS_SYSTEM_BUS_ADDRESS', address);
    const bus = await Bus.session();
    if (!bus) throw new Error('There is no bus.');
    desktop = bus;
  });

  async function offer(name: string, path: string, type: string, object: BusInterface): Promise<void> {
    desktop.serve(path, type, object);
    await desktop.call({ ...daemon, member: 'RequestName', signature: 'su', body: [name, 0] });
  }

  test('a panel shows the icon with its menu and passes the clicks on', async () => {
    const clicks: string[] = [];
    const entry = (label: string, enabled = true): TrayEntry => ({
      label,
      enabled,
      onClick: () => void clicks.push(label),
    });
    const menu = [entry('Show a_b'), entry('Lock', false), 'separator', entry('結束')] as const;
    const options = { tooltip: 'Ulmira', menu, icon: '/icons/tray.png', onActivate: () => void clicks.push('icon') };
    expect(await openTray('ulmira', options)).toBeUndefined();

    const registered: unknown[] = [];
    const watcher = 'org.kde.StatusNotifierWatcher';
    await offer(watcher, '/StatusNotifierWatcher', watcher, {
      properties: () => ({ IsStatusNotifierHostRegistered: ['b', true] }),
      methods: { RegisterStatusNotifierItem: { call: (path) => [registered.push(path)] } },
    });
    const tray = await openTray('ulmira', options);
    expect(registered).toEqual(['/StatusNotifierItem']);

    const [names] = await desktop.call({ ...daemon, member: 'ListNames' });
    const destination = (names as string[]).findLast((name) => name.startsWith(':')) ?? '';
    const item = { destination, path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' };
    expect(await desktop.property(item, 'IconThemePath')).toBe('/icons');
    await expect(desktop.property(item, 'NoSuchThing')).rejects.toThrow('NoSuchThing');
    await desktop.call({ ...item, member: 'Activate', signature: 'ii', body: [0, 0] });

    const path = String(await desktop.property(item, 'Menu'));
    const shown = { destination, path, interface: 'com.canonical.dbusmenu' };
    const layout = async () => {
      const [, top] = await desktop.call({ ...shown, member: 'GetLayout', signature: 'iias', body: [0, -1, []] });
      return JSON.stringify(top);
    };
    expect(await layout()).toMatch(/Show a__b.*Lock.*separator.*結束/);
    for (const id of [1, 2, 3, 4, 5]) {
      await desktop.call({ ...shown, member: 'Event', signature: 'isvu', body: [id, 'clicked', ['s', ''], 0] });
    }
    expect(clicks).toEqual(['icon', 'Show a_b', '結束']);

    tray?.update({ tooltip: 'Other', menu: [entry('Unlock')] });
    expect(await layout()).toMatch(/Unlock/);
    tray?.close();
    await expect(layout()).rejects.toThrow();
  });

  test('a notice tells what becomes of it, and its text is no markup', async () => {
    expect(await openNotices('Ulmira')).toBeUndefined();
    const name = 'org.freedesktop.Notifications';
    const path = '/org/freedesktop/Notifications';
    const signal = (member: string, signature: string, body: unknown[]) =>
      desktop.signal({ path, interface: name, member, signature, body });
    const shown: unknown[] = [];
    await offer(name, path, name, {
      properties: () => ({}),
      methods: {
        GetCapabilities: { reply: 'as', call: () => [['actions', 'body-markup']] },
        Notify: {
          reply: 'u',
          call: (...[, , , title, body]) => {
            if (title === 'refused') throw new Error('Too many notices.');
            return [shown.push(body)];
          },
        },
        CloseNotification: { call: (id) => [signal('NotificationClosed', 'uu', [id, 3])] },
      },
    });

    const notices = await openNotices('Ulmira');
    const heard: string[] = [];
    const listener = (notice: string) => ({
      onShown: () => void heard.push(`${notice} shown`),
      onClicked: () => void heard.push(`${notice} clicked`),
      onClosed: () => void heard.push(`${notice} closed`),
      onFailed: () => void heard.push(`${notice} failed`),
    });
    const takeBack = notices?.show({ title: 'Ulmira', body: '1 < 2 & <b>3</b>' }, listener('first'));
    await vi.waitFor(() => expect(heard).toEqual(['first shown']));
    expect(shown).toEqual(['1 &#60; 2 &#38; &#60;b&#62;3&#60;/b&#62;']);
    signal('ActionInvoked', 'us', [7, 'default']); // a notice of another program
    signal('ActionInvoked', 'us', [1, 'default']);
    await vi.waitFor(() => expect(heard).toEqual(['first shown', 'first clicked']));
    takeBack?.();
    notices?.show({ title: 'refused', body: '' }, listener('second'));
    const all = ['first shown', 'first clicked', 'first closed', 'second failed'];
    await vi.waitFor(() => expect(heard).toEqual(all));
  });

  test('waking up and locking the screen are told', async () => {
    await offer('org.freedesktop.login1', '/org/freedesktop/login1', 'org.freedesktop.login1.Manager', {
      properties: () => ({}),
      methods: { GetSession: { reply: 'o', call: () => ['/org/freedesktop/login1/session/_32'] } },
    });
    const power = new SystemPower();
    const heard: string[] = [];
    power.on('resume', () => heard.push('resume')).on('lock', () => heard.push('lock'));
    await power.follow();

    const tell = (path: string, type: string, member: string, value: boolean) =>
      desktop.signal({ path, interface: type, member, signature: 'b', body: [value] });
    for (const before of [true, false]) {
      tell('/org/freedesktop/login1', 'org.freedesktop.login1.Manager', 'PrepareForSleep', before);
    }
    for (const active of [true, false])
      tell('/org/gnome/ScreenSaver', 'org.gnome.ScreenSaver', 'ActiveChanged', active);
    const session = { path: '/org/freedesktop/login1/session/_32', interface: 'org.freedesktop.login1.Session' };
    desktop.signal({ ...session, member: 'Lock' });
    await vi.waitFor(() => expect(heard).toEqual(['resume', 'lock', 'lock']));
  });
});
