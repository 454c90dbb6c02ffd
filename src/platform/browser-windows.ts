import { BlankWindows } from './blank-windows.js';
import { BrowserWindow } from './browser-window.js';
import type { AppWindow, Bridge, PageHost, WindowOptions, Windows } from './desktop.js';
import { Page } from './page.js';
import type { PageRequests } from './page-requests.js';

export interface WindowsOptions {
  /** The folder in which the browser keeps its state, the page's own storage included. */
  profile: string;
  /** Opens the same windows in a browser that shows nothing. */
  headless: boolean;
  /** Opens the browser's debugging port on 127.0.0.1 in addition. */
  debugPort?: number;
  requests: PageRequests;
  bridge: Bridge;
  host: PageHost;
}

/** The windows of the application: all of them show the same page. */
export class BrowserWindows implements Windows {
  readonly #blank: BlankWindows;
  readonly #open = new Set<BrowserWindow>();

  constructor(private readonly options: WindowsOptions) {
    const onStray = (address: string) => {
      const [window] = this.#open;
      if (window && !options.requests.isPage(address)) options.host.onOpen(window, address);
    };
    this.#blank = new BlankWindows({ ...options, onStray });
  }

  get page(): string {
    return this.options.requests.page;
  }

  get begun(): Promise<void> {
    return this.#blank.begun;
  }

  get all(): readonly AppWindow[] {
    return [...this.#open];
  }

  open(options: WindowOptions): AppWindow {
    const { requests, bridge, host } = this.options;
    const window = new BrowserWindow(options, host, async (listener) => {
      const page = new Page(await this.#blank.open(options.name, options), requests, bridge, listener);
      await page.load(options);
      return page;
    });
    this.#open.add(window);
    window.once('closed', () => {
      this.#open.delete(window);
      if (window.place) this.#blank.places.set(options.name, window.place);
    });
    return window;
  }

  /** Closes every window; the browser saves its state and ends. */
  async close(): Promise<void> {
    await this.#blank.close();
  }
}
