import type { OutsideRule } from './desktop.js';
import type { PageFiles } from './page-files.js';
import type { BrowserEvents, BrowserSession } from './protocol.js';

/** Answers what a window asks of the network: the page from its files, and outside only what the rule lets pass. */
export class PageRequests {
  constructor(
    private readonly origin: string,
    private readonly files: PageFiles,
    private readonly outside: OutsideRule,
  ) {}

  /** The page itself. It never becomes another one; what follows "#" is free. */
  get page(): string {
    return `${this.origin}/`;
  }

  /** Whether this is the page, whatever follows "#". */
  isPage(address: string): boolean {
    return address.split('#', 1)[0] === this.page;
  }

  answer(session: BrowserSession, mainFrame: string, event: BrowserEvents['Fetch.requestPaused']): void {
    const { requestId, frameId, resourceType, request } = event;
    const address = new URL(request.url);
    const leaving = resourceType === 'Document' && frameId === mainFrame && !this.isPage(request.url);
    if (!leaving && address.origin === this.origin) {
      this.#serve(session, requestId, address.pathname);
      return;
    }
    const headers = resourceType === 'Image' ? this.outside(address) : undefined;
    if (!headers) {
      // "Aborted" leaves the page in place, where any other reason would show an error page.
      session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    const all = new Headers(request.headers);
    for (const [name, value] of Object.entries(headers)) all.set(name, value);
    session.post('Fetch.continueRequest', { requestId, headers: listOf([...all]) });
  }

  #serve(session: BrowserSession, requestId: string, path: string): void {
    const { status, headers, body } = this.files.answer(path);
    session.post('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: listOf(Object.entries(headers)),
      body: body.toString('base64'),
    });
  }
}

const listOf = (headers: [name: string, value: string][]) => headers.map(([name, value]) => ({ name, value }));
