import { EventEmitter } from 'node:events';
import { Bus } from './bus.js';
import type { PowerEvents } from './desktop.js';

const login = { destination: 'org.freedesktop.login1', path: '/org/freedesktop/login1' };
const manager = { ...login, interface: 'org.freedesktop.login1.Manager' };

/** Linux desktops tell of the locked screen by one of these, or through the session. */
const screenSavers = ['freedesktop', 'gnome', 'cinnamon', 'mate'].map((desktop) => ({
  path: `/org/${desktop}/ScreenSaver`,
  interface: `org.${desktop}.ScreenSaver`,
  member: 'ActiveChanged',
}));

const LOOK_MS = 10_000;

/** What happens to the computer as a whole. Macs and Windows tell the lock of the screen only to native code. */
export class SystemPower extends EventEmitter<PowerEvents> {
  async follow(): Promise<void> {
    const [session, system] = await Promise.all([Bus.session(), Bus.system()]);
    const onActive = (active: unknown) => void (active && this.emit('lock'));
    for (const signal of screenSavers) await session?.listen(signal, onActive);
    if (!system) {
      this.#watchClock();
      return;
    }
    await system.listen({ ...manager, member: 'PrepareForSleep' }, (before) => void (before || this.emit('resume')));
    const own = { ...manager, member: 'GetSession', signature: 's', body: ['auto'] };
    const [path] = await system.call(own).catch(() => []); // started by a service, outside any session
    const lock = { path: String(path), interface: 'org.freedesktop.login1.Session', member: 'Lock' };
    if (path) await system.listen(lock, () => this.emit('lock'));
  }

  /** A clock that has jumped ahead tells of a sleep where nothing else does. */
  #watchClock(): void {
    let last = Date.now();
    setInterval(() => {
      const now = Date.now();
      if (now - last > 3 * LOOK_MS) this.emit('resume');
      last = now;
    }, LOOK_MS).unref();
  }
}
