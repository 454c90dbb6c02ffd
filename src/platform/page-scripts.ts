import type { Bridge, FirstCall, FirstLook, Place } from './desktop.js';
import type { HostMessage, PageMessage } from './page-message.js';

/**
 * Scripts that run in the frames of a window before the page's own code. They are sent as text: each function sees its
 * parameters and the page, and nothing else of this file.
 */

/** In the page's own world: the object through which it reaches the host. The first calls are made at once. */
export function buildBridge(
  channel: string,
  { name, requests, events }: Bridge,
  firstCalls: readonly FirstCall[] = [],
): void {
  const binding: (message: string) => void = Reflect.get(globalThis, channel);
  Reflect.deleteProperty(globalThis, channel); // the page's code comes later and finds only the object
  const tell = (message: PageMessage) => binding(JSON.stringify(message));

  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  const subscriptions = new Map<string, Set<{ listener: (payload: unknown) => void }>>();
  const members: Record<string, unknown> = {};
  let lastId = 0;
  const call = (member: string, args: unknown[]) =>
    new Promise((resolve, reject) => {
      const id = ++lastId;
      waiting.set(id, { resolve, reject });
      tell({ call: { id, member, args } });
    });
  // The browser may lose what a page says in its first moments, so only answers count that have come.
  let ahead: Map<string, unknown> | undefined = new Map();
  const forget = () => {
    ahead = undefined;
  };
  if (window === window.top && origin !== 'null') {
    // A blank page asks nothing.
    for (const asked of firstCalls) {
      const [member, ...args] = asked;
      call(member, args).then(
        (value) => ahead?.set(JSON.stringify(asked), value),
        () => {}, // the page will hear it when it asks
      );
    }
    addEventListener('load', forget); // by then its scripts have run
  }
  for (const member of requests) {
    members[member] = (...args: unknown[]) => {
      const asked = ahead?.size ? JSON.stringify([member, ...args]) : '';
      if (!ahead?.has(asked)) return call(member, args);
      const answer = ahead.get(asked);
      ahead.delete(asked);
      return Promise.resolve(answer);
    };
  }
  for (const event of events) {
    const own = new Set<{ listener: (payload: unknown) => void }>();
    subscriptions.set(event, own);
    members[event] = (listener: (payload: unknown) => void) => {
      const subscription = { listener }; // one listener may subscribe twice
      own.add(subscription);
      return () => void own.delete(subscription);
    };
  }
  Object.defineProperty(globalThis, name, { value: Object.freeze(members) });

  addEventListener(channel, (event) => {
    const message: HostMessage = JSON.parse((event as CustomEvent<string>).detail);
    if ('event' in message) {
      forget(); // what was asked before may be out of date
      // Each in a task of its own: a listener that throws stops no other.
      for (const { listener } of subscriptions.get(message.event) ?? []) {
        queueMicrotask(() => listener(message.payload));
      }
      return;
    }
    const call = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error === undefined) call?.resolve(message.value);
    else call?.reject(new Error(message.error));
  });

  window.open = (address) => {
    if (address) tell({ open: new URL(address, document.baseURI).href });
    return null;
  };
}

/** In a world that the page does not see: what makes a web page behave like the window of an application. */
export function behaveAsWindow(channel: string, title: string | null): void {
  const binding: (message: string) => void = Reflect.get(globalThis, channel);
  const tell = (message: PageMessage) => binding(JSON.stringify(message));

  // Links that would open a browser window: by their target, the middle button or a modifier.
  const onLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href);
    if (!(link instanceof HTMLAnchorElement) || event.button === 2) return;
    const modified = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!modified && ['', '_self', '_top', '_parent'].includes(link.target)) return;
    event.preventDefault();
    tell({ link: link.href });
  };
  addEventListener('click', onLink, true);
  addEventListener('auxclick', onLink, true);

  // The browser's menu offers something where one can copy, paste or open.
  const onMenu = (event: MouseEvent) => {
    const isOf = (selector: string) =>
      event.composedPath().some((node) => node instanceof Element && node.matches(selector));
    const hasSelection = getSelection()?.isCollapsed === false;
    if (!hasSelection && !isOf('a[href], input, textarea, [contenteditable]')) event.preventDefault();
  };
  addEventListener('contextmenu', onMenu, true);

  // Keys that would open browser windows, tabs, files and settings, or save and print the page. It still receives them.
  // Only a window that shows a file prints it.
  const onKey = (event: KeyboardEvent) => {
    const keys = location.hash.startsWith('#outputPreview=') ? /^[nthjuos]$/i : /^[nthjuosp]$/i;
    const command = navigator.platform.startsWith('Mac') ? event.metaKey : event.ctrlKey;
    const settings = event.shiftKey && ['Delete', 'Backspace'].includes(event.key);
    if (event.key === 'F1' || (command && (settings || keys.test(event.key)))) event.preventDefault();
  };
  addEventListener('keydown', onKey, true);

  // A file that the page does not take itself would replace it.
  const onDrag = (event: DragEvent) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none'; // as the mouse tells
  };
  addEventListener('dragover', onDrag);
  addEventListener('drop', onDrag);

  let told = Number.NEGATIVE_INFINITY;
  const onInput = (event: Event) => {
    if (!event.isTrusted || event.timeStamp - told < 500) return;
    told = event.timeStamp;
    tell({ activity: true });
  };
  for (const type of ['keydown', 'mousedown', 'mouseup', 'wheel']) {
    addEventListener(type, onInput, { capture: true, passive: true });
  }

  if (window !== window.top) return;
  const tellState = () => {
    const visible = document.visibilityState === 'visible';
    const place = { left: screenX, top: screenY, width: outerWidth, height: outerHeight };
    tell({ state: { visible, focused: visible && document.hasFocus(), place } });
  };
  // When the focus goes into a frame, the page has lost it only for a moment; and a window knows its new size, and with some
  // window managers its new focus, a little later.
  for (const type of ['focus', 'blur', 'resize']) addEventListener(type, () => setTimeout(tellState, 50));
  for (const type of ['load', 'pagehide']) addEventListener(type, tellState);
  document.addEventListener('visibilitychange', tellState);
  if (title !== null) {
    addEventListener('load', () => {
      document.title = title;
    });
  }
}

/**
 * In the hidden world, too: until the page has drawn itself, its window shows the part that it showed at its last
 * start. The container is what the page draws into.
 */
export function beginAsLastTime({ container, part }: FirstLook): void {
  if (window !== window.top || origin === 'null') return; // a blank page keeps nothing
  const key = 'ruravo:first-look';
  const keep = () => {
    const look = document.querySelector(`${container} ${part}:not([inert])`)?.cloneNode(true);
    if (!(look instanceof HTMLElement)) return;
    look.lang = document.documentElement.lang; // its letters depend on that
    look.inert = true; // it will answer nobody
    localStorage.setItem(key, look.outerHTML);
  };
  addEventListener('load', () => setTimeout(keep, 1_000));
  addEventListener('blur', keep);

  const last = localStorage.getItem(key);
  if (!last) return;
  const parsing = new MutationObserver(() => {
    const place = document.querySelector(container);
    if (!place) return;
    parsing.disconnect();
    place.innerHTML = last;
  });
  parsing.observe(document, { childList: true, subtree: true });
}

/**
 * Hides all that the page shows, whatever its code does, or shows it again. What is hidden takes no input either, and loses
 * the focus until then.
 */
export function conceal(hidden: boolean): void {
  if (window !== window.top) return;
  const rule = ':root, :root * { visibility: hidden !important; }';
  const isHiding = (sheet: CSSStyleSheet) => sheet.cssRules[0]?.cssText === rule;
  const sheets = [...document.adoptedStyleSheets];
  const others = sheets.filter((sheet) => !isHiding(sheet));
  if (hidden) {
    const sheet = Object.assign(new CSSStyleSheet(), { focused: document.activeElement });
    sheet.replaceSync(rule);
    document.adoptedStyleSheets = [...others, sheet];
    return;
  }
  document.adoptedStyleSheets = others;
  const focused: unknown = Reflect.get(sheets.find(isHiding) ?? {}, 'focused');
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
}

/** From the hidden world, where `open` is still the browser's: another window, in its place or in the middle of this one. */
export function openBlank({ width, height }: Pick<Place, 'width' | 'height'>, place: Place | null): void {
  const middle = { left: screenX + (outerWidth - width) / 2, top: screenY + (outerHeight - height) / 2, width, height };
  const features = Object.entries(place ?? middle).map(([name, pixels]) => `${name}=${Math.round(pixels)}`);
  open('about:blank', '_blank', `noopener,popup,${features}`);
}

/** The text that calls one of these functions. */
export const scriptText = <Args extends unknown[]>(script: (...args: Args) => void, ...args: Args): string =>
  `(${script})(...${JSON.stringify(args)})`;
