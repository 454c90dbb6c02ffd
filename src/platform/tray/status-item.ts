import { basename, dirname, extname } from 'node:path';
import { Bus, type BusInterface, type Variant } from '../bus.js';
import type { Tray, TrayContent, TrayOptions } from '../desktop.js';
import { TrayMenu } from './tray-menu.js';

const path = '/StatusNotifierItem';
const menuPath = `${path}/Menu`;
const name = 'org.kde.StatusNotifierItem';
const watcher = {
  destination: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};

/** An icon in the tray of a Linux desktop. It is there as long as its own connection to the bus. */
class StatusItem implements Tray, BusInterface {
  readonly #menu: TrayMenu;
  #tooltip = '';

  constructor(
    private readonly bus: Bus,
    private readonly id: string,
    private readonly options: TrayOptions,
  ) {
    this.#menu = new TrayMenu(bus, menuPath);
    bus.serve(path, name, this);
    this.update(options);
  }

  async register(): Promise<void> {
    const member = 'RegisterStatusNotifierItem';
    await this.bus.call({ ...watcher, member, signature: 's', body: [path] });
  }

  update({ tooltip, menu }: TrayContent): void {
    this.#tooltip = tooltip;
    this.#menu.update(menu);
    for (const member of ['NewTitle', 'NewToolTip']) this.bus.signal({ path, interface: name, member });
  }

  close(): void {
    this.bus.close();
  }

  properties(): Record<string, Variant> {
    const { icon } = this.options;
    return {
      Category: ['s', 'ApplicationStatus'],
      Id: ['s', this.id],
      Title: ['s', this.#tooltip],
      ToolTip: ['(sa(iiay)ss)', ['', [], this.#tooltip, '']],
      Status: ['s', 'Active'],
      WindowId: ['i', 0],
      IconName: ['s', basename(icon, extname(icon))],
      IconThemePath: ['s', dirname(icon)],
      ItemIsMenu: ['b', false],
      Menu: ['o', menuPath],
    };
  }

  readonly methods: BusInterface['methods'] = {
    Activate: { call: () => this.#activate() },
    SecondaryActivate: { call: () => this.#activate() },
    ContextMenu: { call: () => [] }, // the desktop draws the menu itself
    Scroll: { call: () => [] },
  };

  #activate(): readonly unknown[] {
    this.options.onActivate();
    return [];
  }
}

/** Undefined when no panel shows such icons. */
export async function openStatusItem(id: string, options: TrayOptions): Promise<Tray | undefined> {
  const bus = await Bus.session();
  if (!bus) return undefined;
  const item = new StatusItem(bus, id, options);
  try {
    if (!(await bus.property(watcher, 'IsStatusNotifierHostRegistered'))) throw new Error('Nobody shows the icons.');
    await item.register();
  } catch {
    bus.close(); // this desktop has no tray
    return undefined;
  }
  // A panel that starts anew knows of no icon.
  const ownerChanged = { path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus', member: 'NameOwnerChanged' };
  await bus.listen(ownerChanged, (name, _before, owner) => {
    if (name === watcher.destination && owner) item.register().catch(() => {}); // gone again; the next one will ask
  });
  return item;
}
