import { setTimeout as wait } from 'node:timers/promises';
import type { BlankWindow } from './blank-windows.js';
import type { Bridge, PageCall, Place, WindowOptions } from './desktop.js';
import { type HostMessage, PageMessage, type WindowState } from './page-message.js';
import type { PageRequests } from './page-requests.js';
import { beginAsLastTime, behaveAsWindow, buildBridge, conceal, scriptText } from './page-scripts.js';

/** What a page does, told to its window. */
export interface PageListener {
  onCall(call: PageCall): Promise<unknown>;
  onOpen(address: string): void;
  onLoading(): void;
  onActivity(): void;
  onState(state: WindowState): void;
}

/** The name under which the scripts reach the host. The page's own code never sees it. */
const channel = 'ruravo:host';
const hiddenWorld = 'ruravo:window';

/** A page that dies so soon after it was loaded will do so again, and is not to keep the computer busy with it. */
const SOON_MS = 10_000;
const PAUSE_MS = 5_000;
const FULL_SCREEN_MS = 3_000;

/** The page in one window of the browser, and the window around it. */
export class Page {
  readonly #contexts = new Map<number, { uniqueId: string; topFrame: boolean }>();
  #concealing: Promise<string> | undefined;
  #changes = 0;

  constructor(
    private readonly window: BlankWindow,
    private readonly requests: PageRequests,
    private readonly bridge: Bridge,
    private readonly listener: PageListener,
  ) {}

  get closed(): Promise<void> {
    return this.window.closed;
  }

  /** Loads the page into a blank window, with everything in place before its first line runs. */
  async load({ hash = '', title, firstCalls = [], firstLook }: WindowOptions): Promise<void> {
    const { session, targetId } = this.window;
    const address = `${this.requests.page}${hash}`;
    let left = false;
    let loadedAt = 0;
    const load = () => {
      loadedAt = performance.now();
      return session.send('Page.navigate', { url: address });
    };
    session.listen({
      'Inspector.targetCrashed': () => {
        console.error(`The process of the window ${title ?? address} has ended; its page is loaded again.`);
        const isSoon = performance.now() - loadedAt < SOON_MS;
        setTimeout(() => load().catch(() => {}), isSoon ? PAUSE_MS : 0).unref();
      },
      'Fetch.requestPaused': (event) => this.requests.answer(session, targetId, event),
      'Page.frameNavigated': ({ frame }) => {
        if (frame.id !== targetId) return;
        if (this.requests.isPage(frame.url)) this.listener.onLoading();
        else if (left) session.post('Page.navigate', { url: address }); // an empty page, or one made by a script
      },
      'Runtime.executionContextsCleared': () => this.#contexts.clear(),
      'Runtime.executionContextCreated': ({ context: { id, uniqueId, auxData } }) =>
        this.#contexts.set(id, { uniqueId, topFrame: auxData?.frameId === targetId }),
      'Runtime.bindingCalled': ({ payload, executionContextId }) => this.#hear(payload, executionContextId),
    });
    const addScript = (source: string, worldName?: string) =>
      session.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName });
    const ready = Promise.all([
      session.send('Inspector.enable'),
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }), // the browser would read a script again for each error
      session.send('Runtime.addBinding', { name: channel }),
      addScript(scriptText(buildBridge, channel, this.bridge, firstCalls)),
      addScript(scriptText(behaveAsWindow, channel, title ?? null), hiddenWorld),
      firstLook && addScript(scriptText(beginAsLastTime, firstLook), hiddenWorld),
      session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    ]);
    session.post('Runtime.runIfWaitingForDebugger');
    await ready; // else the browser may load the page before its process has heard of the scripts
    left = true; // the blank page, which is not to come back
    await load();
  }

  /** Calls the listeners that the page has for this event of the bridge. */
  send(event: string, payload: unknown): void {
    this.#tell({ event, payload });
  }

  /** Hides the content, or shows it again. It stays hidden when the page loads anew. */
  conceal(hidden: boolean): void {
    const { session } = this.window;
    const source = scriptText(conceal, hidden);
    if (hidden === (this.#concealing !== undefined)) return;
    if (hidden) {
      const add = session.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true });
      this.#concealing = add.then(({ identifier }) => identifier);
      this.#concealing.catch(() => {}); // the window has closed, which hides it too
      return;
    }
    const remove = (identifier: string) => session.post('Page.removeScriptToEvaluateOnNewDocument', { identifier });
    void this.#concealing?.then(remove, () => {});
    this.#concealing = undefined;
    session.post('Runtime.evaluate', { expression: source });
  }

  /** Brings the window to the front and gives it the focus, restored when it was minimised. */
  async focus(): Promise<void> {
    await this.window.session.send('Page.bringToFront');
  }

  async setBounds(bounds: Partial<Place> & { windowState?: 'minimized' }): Promise<void> {
    const { session } = this.window;
    const look = () => session.send('Browser.getWindowForTarget');
    const before = await look();
    const { windowId } = before;
    if (before.bounds.windowState === 'fullscreen') {
      // Such a window can be neither minimised nor moved, and macOS takes a second to bring it back.
      await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
      const end = performance.now() + FULL_SCREEN_MS;
      while ((await look()).bounds.windowState === 'fullscreen' && performance.now() < end) await wait(50);
    }
    await session.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async close(): Promise<void> {
    this.window.session.post('Page.close');
    await this.closed;
  }

  #hear(payload: string, contextId: number): void {
    const { call, open, link, activity, state } = PageMessage.parse(JSON.parse(payload));
    if (call) void this.#answer(call, contextId);
    if (open) this.listener.onOpen(open);
    if (link && !this.requests.isPage(link)) this.listener.onOpen(link);
    if (activity) this.listener.onActivity();
    if (state) void this.#follow(state);
  }

  /** A page is hidden for a moment too while its window is being restored or closed; only minimised counts. */
  async #follow(state: WindowState): Promise<void> {
    const change = ++this.#changes;
    const holds = state.visible || (await this.#isMinimised());
    if (holds && change === this.#changes) this.listener.onState(state);
  }

  #isMinimised(): Promise<boolean> {
    return this.window.session.send('Browser.getWindowForTarget').then(
      ({ bounds }) => bounds.windowState === 'minimized',
      () => false, // closed
    );
  }

  async #answer({ id, member, args }: NonNullable<PageMessage['call']>, contextId: number): Promise<void> {
    const context = this.#contexts.get(contextId);
    if (!context || !this.bridge.requests.includes(member)) return;
    const answer = await this.listener.onCall({ topFrame: context.topFrame, member, args }).then(
      (value) => ({ id, value }),
      (error: Error) => ({ id, error: error.message }),
    );
    this.#tell(answer, context.uniqueId); // a page loaded since then has calls of the same number
  }

  /** Tells the page that belongs to the context; without one, the page that is loaded now. */
  #tell(message: HostMessage, uniqueContextId?: string): void {
    const detail = JSON.stringify(JSON.stringify(message));
    this.window.session.post('Runtime.evaluate', {
      expression: `void dispatchEvent(new CustomEvent('${channel}', { detail: ${detail} }))`,
      uniqueContextId,
    });
  }
}
