import { Bus } from './bus.js';
import type { Notice, NoticeListener, Notices } from './desktop.js';
import { openHelperNotices } from './helper-notices.js';

/** Undefined when this desktop shows no notices. */
export const openNotices = async (name: string): Promise<Notices | undefined> =>
  process.platform === 'linux' ? BusNotices.open(name) : openHelperNotices();

const server = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};

/** Notices of a Linux desktop, which tells what becomes of each. */
class BusNotices implements Notices {
  readonly #shown = new Map<number, NoticeListener>();
  #markup: Promise<boolean> | undefined;

  private constructor(
    private readonly bus: Bus,
    private readonly name: string,
  ) {}

  static async open(name: string): Promise<Notices | undefined> {
    const bus = await Bus.session();
    if (!bus) return undefined;
    if (!(await bus.offers(server.destination))) {
      bus.close();
      return undefined;
    }
    const notices = new BusNotices(bus, name);
    await bus.listen({ ...server, member: 'ActionInvoked' }, (id) => notices.#shown.get(Number(id))?.onClicked());
    await bus.listen({ ...server, member: 'NotificationClosed' }, (id) => notices.#end(Number(id)));
    return notices;
  }

  show(notice: Notice, listener: NoticeListener): () => void {
    const id = this.#submit(notice, listener);
    id.catch(() => {
      this.#markup = undefined; // the next notice may find the desktop ready
      listener.onFailed();
    });
    const takeBack = (value: number) =>
      this.bus.call({ ...server, member: 'CloseNotification', signature: 'u', body: [value] });
    return () => void id.then(takeBack).catch(() => {}); // never shown, or gone already
  }

  async #submit({ title, body }: Notice, listener: NoticeListener): Promise<number> {
    this.#markup ??= this.bus
      .call({ ...server, member: 'GetCapabilities' })
      .then(([capabilities]) => (capabilities as string[]).includes('body-markup'));
    const text = (await this.#markup) ? body.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`) : body;
    const hints = [['sound-name', ['s', 'message-new-instant']]];
    const [value] = await this.bus.call({
      ...server,
      member: 'Notify',
      signature: 'susssasa{sv}i',
      body: [this.name, 0, '', title, text, ['default', ''], hints, -1],
    });
    this.#shown.set(Number(value), listener);
    listener.onShown();
    return Number(value);
  }

  #end(id: number): void {
    this.#shown.get(id)?.onClosed();
    this.#shown.delete(id);
  }
}
