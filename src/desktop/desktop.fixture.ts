import { EventEmitter } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { onTestFinished, vi } from 'vitest';
import { TestSecretStorage } from '../../tests/kit/secret-storage.js';
import type { PageEvents } from '../contracts/desktop/page-bridge.js';
import type { Envelope } from '../contracts/failure.js';
import { defaultSettings, type SettingsSchema } from '../contracts/settings/settings.js';
import type {
  AppWindow,
  Desktop,
  Notice,
  NoticeListener,
  Notices,
  PageHost,
  PowerEvents,
  Tray,
  TrayOptions,
  WindowEvents,
  WindowOptions,
} from '../platform/desktop.js';
import { DesktopLock } from './application-lock.js';
import type { Work } from './desktop-service.js';
import { Shell } from './service.js';

/** A window that does at once what a real one does in a moment. */
export class FakeWindow extends EventEmitter<WindowEvents> implements AppWindow {
  readonly opened = Promise.resolve();
  readonly place = { left: 0, top: 0, width: 0, height: 0 };
  readonly #heard: { event: string; payload: unknown }[] = [];
  closed = false;
  visible = true;
  focused = true;
  concealed = false;

  constructor(readonly options: WindowOptions) {
    super();
  }

  async show(): Promise<void> {
    const { visible } = this;
    this.visible = true;
    this.focused = true;
    if (!visible) this.emit('shown');
  }

  async hide(): Promise<void> {
    const { visible } = this;
    this.visible = false;
    this.focused = false;
    if (visible) this.emit('hidden');
  }

  async move(): Promise<void> {}

  async conceal(hidden: boolean): Promise<void> {
    this.concealed = hidden;
  }

  async send(event: string, payload: unknown): Promise<void> {
    this.#heard.push({ event, payload });
  }

  /** What the page was told of this event. */
  heard(event: keyof PageEvents): unknown[] {
    return this.#heard.flatMap((one) => (one.event === event ? [one.payload] : []));
  }

  async close(): Promise<void> {
    this.closed = true;
    this.visible = false;
    this.emit('closed');
  }
}

type FakeNotice = Notice & NoticeListener & { takenBack: boolean };

/** A desktop in memory: the test plays the user, the pages and the system. */
export class FakeDesktop implements Desktop {
  readonly mode = 'window';
  readonly locale = 'en-GB';
  readonly power = new EventEmitter<PowerEvents>();
  readonly notices: FakeNotice[] = [];
  tray: TrayOptions | undefined;
  /** The dialogs and web pages that were opened. */
  readonly opened: unknown[] = [];
  /** What the user answers to dialogs. */
  answer: (signal?: AbortSignal) => unknown = () => undefined;
  readonly #all: FakeWindow[] = [];

  constructor(
    private readonly host: PageHost,
    private readonly hasTray = true,
  ) {}

  /** The open window of that name. */
  window(name: string): FakeWindow {
    const found = this.#all.find((window) => window.options.name === name);
    if (!found) throw new Error(`There is no window ${name}.`);
    return found;
  }

  /** The names of the windows that the user sees. */
  get seen(): string[] {
    return this.#all.filter(({ visible }) => visible).map(({ options }) => options.name);
  }

  /** The page in the window calls a member of the bridge. */
  call(window: string, member: string, argument?: unknown, topFrame = true): Promise<unknown> {
    return this.host.onCall(this.window(window), { member, args: [argument], topFrame });
  }

  link(window: string, address: string): void {
    this.host.onOpen(this.window(window), address);
  }

  /** The user clicks an entry of the tray's menu. */
  choose(label: string): void {
    const entry = this.tray?.menu.find((entry) => entry !== 'separator' && entry.label === label);
    if (!entry || entry === 'separator' || !entry.enabled) throw new Error(`${label} cannot be chosen.`);
    entry.onClick();
  }

  readonly #ask = async (dialog: unknown, more?: unknown): Promise<never> => {
    this.opened.push(dialog);
    return (await this.answer(more as AbortSignal)) as never;
  };

  readonly windows: Desktop['windows'] = {
    page: 'https://ulmira.invalid/',
    all: this.#all,
    begun: Promise.resolve(),
    open: (options) => {
      const window = new FakeWindow(options);
      this.#all.push(window);
      return window.once('closed', () => void this.#all.splice(this.#all.indexOf(window), 1));
    },
  };
  readonly dialogs = { pick: this.#ask, save: this.#ask, confirm: this.#ask, tell: this.#ask };
  readonly secrets = new TestSecretStorage();
  readonly followPower = () => this.power;
  readonly openNotices = async (): Promise<Notices> => ({
    show: (notice, listener) => {
      const shown = { ...notice, ...listener, takenBack: false };
      this.notices.push(shown);
      return () => {
        shown.takenBack = true;
      };
    },
  });
  readonly openTray = async (options: TrayOptions): Promise<Tray | undefined> => {
    if (!this.hasTray) return undefined;
    this.tray = options;
    return { update: (content) => Object.assign(options, content), close: () => {} };
  };
  readonly openWebPage = this.#ask;
  readonly openFile = this.#ask;
  readonly editText = this.#ask;
  readonly revealFile = this.#ask;
  readonly printPdf = this.#ask;
  readonly downloads = async () => '/downloads';
  readonly close = async () => {};
}

/** Agents that do nothing, and have made nothing. */
export const idle: Work = {
  isBusy: () => false,
  expect: () => {},
  status: () => {
    throw new Error('Unknown.');
  },
  showOutput: () => Promise.reject(new Error('Missing.')),
};

interface Options {
  /** The application password, with which it starts locked. */
  password?: string;
  tray?: boolean;
  settings?: Partial<SettingsSchema>;
}

/** The shell over a desktop in memory. Requests that reach the operations are kept and answered with `reply`. */
export async function openTestShell({ password, tray = true, settings }: Options = {}) {
  const directory = await mkdtemp(join(tmpdir(), 'shell-'));
  onTestFinished(() => rm(directory, { recursive: true }));
  const lock = new DesktopLock(join(directory, 'desktop-lock.json'));
  if (password) {
    await lock.change('', password);
    lock.lock(); // as after a start
  }

  let desktop: FakeDesktop | undefined;
  const test = {
    settings: { ...defaultSettings, ...settings },
    requests: [] as unknown[],
    reply: { ok: true, data: null } as Envelope,
    quit: vi.fn(),
  };
  const shell = Shell.open(directory, {
    lock,
    settings: () => test.settings,
    version: '1.0.0',
    quit: test.quit,
    invoke: async (request) => {
      test.requests.push(request);
      return { envelope: test.reply, text: '' };
    },
    openDesktop: ({ host }) => {
      desktop = new FakeDesktop(host, tray);
      return desktop;
    },
  });
  const { service } = shell;
  if (!desktop || !service) throw new Error('The shell has opened no desktop.');
  await shell.answering;
  await setImmediate(); // what was begun at the start is done by then
  return Object.assign(test, { shell, service, desktop });
}
