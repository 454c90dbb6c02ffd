import { EventEmitter, once } from 'node:events';
import type { AppWindow, PageHost, Place, WindowEvents, WindowOptions } from './desktop.js';
import type { Page, PageListener } from './page.js';
import type { WindowState } from './page-message.js';
import { BrowserGone } from './protocol.js';

/** How long a window may take to tell that it has been shown or hidden. */
const CHANGE_MS = 1_000;

/** A window of the browser. What is asked of it before it has opened waits until then. */
export class BrowserWindow extends EventEmitter<WindowEvents> implements AppWindow {
  readonly opened: Promise<void>;
  readonly #page: Promise<Page>;
  #state = { visible: true, focused: true };
  #place: Place | undefined;
  #closed = false;

  constructor(
    readonly options: WindowOptions,
    host: PageHost,
    open: (listener: PageListener) => Promise<Page>,
  ) {
    super();
    this.#page = open({
      onCall: (call) => host.onCall(this, call),
      onOpen: (address) => host.onOpen(this, address),
      onLoading: () => this.emit('loading'),
      onActivity: () => this.emit('activity'),
      onState: (state) => this.#follow(state),
    });
    this.opened = this.#page.then(() => {});
    this.opened.catch(() => {}); // told to those who wait for it; for the others the window is closed
    this.#page.then(
      (page) => page.closed.then(() => this.#end()),
      () => this.#end(),
    );
  }

  get closed(): boolean {
    return this.#closed;
  }

  get visible(): boolean {
    return !this.#closed && this.#state.visible;
  }

  get focused(): boolean {
    return !this.#closed && this.#state.focused;
  }

  get place(): Place | undefined {
    return this.#place;
  }

  async show(): Promise<void> {
    await this.#ask((page) => page.focus());
    if (!this.visible) await this.#hear('shown');
  }

  async hide(): Promise<void> {
    await this.#ask((page) => page.setBounds({ windowState: 'minimized' }));
    if (this.visible) await this.#hear('hidden');
  }

  move(place: Partial<Place>): Promise<void> {
    return this.#ask((page) => page.setBounds(place));
  }

  conceal(hidden: boolean): Promise<void> {
    return this.#ask((page) => page.conceal(hidden));
  }

  send(event: string, payload: unknown): Promise<void> {
    return this.#ask((page) => page.send(event, payload));
  }

  close(): Promise<void> {
    return this.#ask((page) => page.close());
  }

  async #ask(command: (page: Page) => unknown): Promise<void> {
    try {
      await command(await this.#page);
    } catch (error) {
      if (error instanceof BrowserGone)
        await this.#page.then(
          ({ closed }) => closed,
          () => {},
        ); // known in a moment
      if (!this.#closed) throw error;
    }
  }

  /** Waits for the event; in vain when the window closes, or when somebody has changed it back at once. */
  async #hear(event: 'shown' | 'hidden'): Promise<void> {
    if (this.#closed) return;
    const limit = { signal: AbortSignal.timeout(CHANGE_MS) };
    await Promise.race([once(this, event, limit), once(this, 'closed', limit)]).catch(() => {});
  }

  #follow(state: WindowState): void {
    const { visible, focused } = this;
    this.#state = state;
    if (state.visible) this.#place = state.place; // a minimised window has no true one
    if (state.visible && !visible) this.emit('shown');
    if (!state.visible && visible) this.emit('hidden');
    if (state.focused && !focused) this.emit('focused');
  }

  #end(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.emit('closed');
  }
}
