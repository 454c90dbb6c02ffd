import type { Bus, BusInterface, Variant } from '../bus.js';
import type { TrayContent, TrayEntry } from '../desktop.js';

const name = 'com.canonical.dbusmenu';
type Row = readonly [id: number, properties: [string, Variant][]];

/** The menu of the tray icon, which the desktop reads and draws. Row 0 is the menu itself, the others its entries. */
export class TrayMenu implements BusInterface {
  #entries: TrayContent['menu'] = [];
  #revision = 1;

  constructor(
    private readonly bus: Bus,
    private readonly path: string,
  ) {
    bus.serve(path, name, this);
  }

  update(entries: TrayContent['menu']): void {
    this.#entries = entries;
    const body = [++this.#revision, 0];
    this.bus.signal({ path: this.path, interface: name, member: 'LayoutUpdated', signature: 'ui', body });
  }

  properties(): Record<string, Variant> {
    return { Version: ['u', 3], TextDirection: ['s', 'ltr'], Status: ['s', 'normal'], IconThemePath: ['as', []] };
  }

  readonly methods: BusInterface['methods'] = {
    GetLayout: {
      reply: 'u(ia{sv}av)',
      call: (parent) => {
        const rows = this.#rows().map(([id, properties]) => ['(ia{sv}av)', [id, properties, []]]);
        const top = parent === 0 ? [0, [['children-display', ['s', 'submenu']]], rows] : [parent, [], []];
        return [this.#revision, top];
      },
    },
    GetGroupProperties: {
      reply: 'a(ia{sv})',
      call: (ids) => {
        const wanted = ids as number[];
        return [this.#rows().filter(([id]) => wanted.length === 0 || wanted.includes(id))];
      },
    },
    GetProperty: {
      reply: 'v',
      call: (id, property) => [new Map(this.#rows()[Number(id) - 1]?.[1]).get(String(property)) ?? ['s', '']],
    },
    Event: { call: (id, event) => this.#click(id, event) },
    EventGroup: {
      reply: 'ai',
      call: (events) => {
        for (const [id, event] of events as unknown[][]) this.#click(id, event);
        return [[]];
      },
    },
    AboutToShow: { reply: 'b', call: () => [false] },
    AboutToShowGroup: { reply: 'aiai', call: () => [[], []] },
  };

  #rows(): Row[] {
    return this.#entries.map((entry, index) => [index + 1, entry === 'separator' ? separator : rowOf(entry)]);
  }

  #click(id: unknown, event: unknown): readonly unknown[] {
    const entry = this.#entries[Number(id) - 1];
    if (event === 'clicked' && entry && entry !== 'separator' && entry.enabled) entry.onClick();
    return [];
  }
}

const separator: Row[1] = [['type', ['s', 'separator']]];

/** A single "_" would mark the letter that follows as the entry's key. */
const rowOf = ({ label, enabled }: TrayEntry): Row[1] => [
  ['label', ['s', label.replaceAll('_', '__')]],
  ['enabled', ['b', enabled]],
];
