import { setImmediate as hearing } from 'node:timers/promises';
import { SerialQueue } from '../kernel/serial-queue.js';
import { windowArguments } from './blank-page.js';
import type { Browser } from './browser.js';
import { startAny } from './browser-program.js';
import type { Place } from './desktop.js';
import { startBrowser } from './first-browser.js';
import { openBlank, scriptText } from './page-scripts.js';
import { type BrowserEvents, BrowserGone, type BrowserSession } from './protocol.js';
import { WindowPlaces } from './window-places.js';

export interface BlankWindowsOptions {
  /** The folder in which the browser keeps its state, the page's own storage included. */
  profile: string;
  /** Opens the same windows in a browser that shows nothing. */
  headless: boolean;
  /** Opens the browser's debugging port on 127.0.0.1 in addition. */
  debugPort?: number;
  /** The user had the browser open an address in a window of its own. */
  onStray(address: string): void;
}

export interface BlankWindow {
  targetId: string;
  session: BrowserSession;
  /** Resolves when the window is gone, for whatever reason. */
  closed: Promise<void>;
}

type Size = Pick<Place, 'width' | 'height'>;
type Attached = BrowserEvents['Target.attachedToTarget'];

const ARRIVAL_MS = 15_000;
/** Longer than browsers take to start, or to show that they cannot, on a busy computer. */
const START_MS = 180_000;
const STRAY_MS = 1_000;

/**
 * Gives windows without tabs or address bar, empty and halted before their first page. One browser runs while any of
 * them is open: its first window comes with its start, each further one from a window that is there already.
 */
export class BlankWindows {
  readonly places: WindowPlaces;
  /** Resolves once the first browser has been started, or could not be. */
  readonly begun: Promise<void>;
  #begin = () => {};
  readonly #queue = new SerialQueue();
  /** The open windows by session. */
  readonly #open = new Map<string, BlankWindow & { close: () => void }>();
  #browser: Browser | undefined;
  /** The name of the window with which the browser has started. */
  #startedWith: string | undefined;
  #awaited: { resolve: (window: BlankWindow) => void; reject: (error: Error) => void } | undefined;

  constructor(private readonly options: BlankWindowsOptions) {
    this.places = new WindowPlaces(options.profile);
    this.begun = new Promise((resolve) => {
      this.#begin = resolve;
    });
  }

  open(name: string, size: Size): Promise<BlankWindow> {
    return this.#queue.run(async () => {
      const [opener] = this.#open.values();
      if (opener) {
        try {
          return await this.#arrival(() => openFrom(opener, size, this.places.get(name)), ARRIVAL_MS);
        } catch (error) {
          if (this.#browser?.connection.closed) await this.#browser.ended; // with its windows
          if (this.#open.size > 0) throw error; // else the opener has closed meanwhile
        }
      }
      await this.#browser?.ended;
      return this.#arrival(() => this.#start(name, size), START_MS);
    });
  }

  /** Closes every window and ends the browser, which saves its state first. */
  async close(): Promise<void> {
    await this.#queue.run(async () => {
      await this.#browser?.close();
      await hearing(); // where the windows stood at the end
      if (this.#startedWith) await this.places.keep(this.#startedWith).catch(tellLoss);
    });
  }

  /** The window that `open` brings about. */
  async #arrival(open: () => Promise<unknown>, limitMs: number): Promise<BlankWindow> {
    let timer: NodeJS.Timeout | undefined;
    try {
      return await new Promise((resolve, reject) => {
        this.#awaited = { resolve, reject };
        timer = setTimeout(reject, limitMs, new BrowserGone());
        open().catch(reject).finally(this.#begin);
      });
    } finally {
      clearTimeout(timer);
      this.#awaited = undefined;
      this.#endWhenEmpty();
    }
  }

  async #start(name: string, size: Size): Promise<void> {
    const { profile, headless, debugPort } = this.options;
    this.#startedWith = name;
    await this.places.prepare(name, size).catch(tellLoss);
    let attached = Promise.resolve();
    const onSpawn = (browser: Browser) => {
      this.#begin();
      attached = this.#attach(browser);
      attached.catch(() => {}); // of a browser that fails, which the start tells
    };
    const args = windowArguments(name, debugPort);
    const browser = await startAny((program) => startBrowser({ program, profile, headless, args, onSpawn }));
    this.#browser = browser;
    void browser.ended.then(() => {
      this.#browser = undefined;
      this.#awaited?.reject(new BrowserGone());
      for (const sessionId of [...this.#open.keys()]) this.#onDetached(sessionId);
    });
    await attached;
  }

  /** Asks for the windows of a browser that may not have begun to listen. */
  async #attach(browser: Browser): Promise<void> {
    browser.connection.root.listen({
      'Target.attachedToTarget': (target) => this.#onAttached(browser, target),
      'Target.detachedFromTarget': ({ sessionId }) => this.#onDetached(sessionId),
    });
    await browser.connection.root.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  #onAttached(browser: Browser, { sessionId, targetInfo: { targetId, url } }: Attached): void {
    const session = browser.connection.session(sessionId);
    if (!this.#awaited) {
      this.#dismiss(browser, session, targetId, url);
      return;
    }
    let close = () => {};
    const closed = new Promise<void>((resolve) => {
      close = resolve;
    });
    const window = { session, targetId, closed };
    this.#open.set(sessionId, { ...window, close });
    this.#awaited.resolve(window);
    this.#awaited = undefined;
  }

  #onDetached(sessionId: string): void {
    this.#open.get(sessionId)?.close();
    this.#open.delete(sessionId);
    this.#endWhenEmpty();
  }

  #endWhenEmpty(): void {
    if (this.#open.size === 0 && !this.#awaited) void this.#browser?.close();
  }

  /** Closes a window that the browser opened by itself. If that was for a link, the application may open it elsewhere. */
  #dismiss(browser: Browser, session: BrowserSession, targetId: string, address: string): void {
    const dismiss = (link: string) => {
      session.listen({});
      browser.connection.root.post('Target.closeTarget', { targetId });
      if (/^https?:/.test(link)) this.options.onStray(link);
    };
    if (address) {
      dismiss(address);
      return;
    }
    // Not known yet: its first request tells.
    session.listen({ 'Fetch.requestPaused': ({ request }) => dismiss(request.url) });
    session.post('Fetch.enable', {});
    session.post('Runtime.runIfWaitingForDebugger');
    setTimeout(dismiss, STRAY_MS, '').unref();
  }
}

const tellLoss = (error: unknown) => console.error('The place of a window was lost:', error);

async function openFrom({ session, targetId }: BlankWindow, size: Size, place: Place | undefined): Promise<void> {
  const { executionContextId } = await session.send('Page.createIsolatedWorld', { frameId: targetId });
  await session.send('Runtime.evaluate', {
    expression: scriptText(openBlank, size, place ?? null),
    contextId: executionContextId,
    userGesture: true,
  });
}
