import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Browser } from './browser.js';
import { findBrowser } from './browser-program.js';
import { BrowserGone, type BrowserSession } from './protocol.js';

const page = 'https://document.invalid/';
const LIMIT_MS = 60_000;
const a4 = { paperWidth: 8.27, paperHeight: 11.69 };

/**
 * Prints an HTML text on A4 pages, in a browser of its own that knows nothing of the application and keeps nothing.
 * Scripts do not run and no address is loaded; what the text shows it carries in itself.
 */
export async function printPdf(html: string): Promise<Buffer> {
  const profile = await mkdtemp(join(tmpdir(), 'ulmira-pdf-'));
  try {
    const args = ['--no-startup-window'];
    const browser = await Browser.start({ program: await findBrowser(), profile, headless: true, args });
    const limit = setTimeout(() => void browser.close(), LIMIT_MS);
    const ended = browser.ended.then(() => Promise.reject(new BrowserGone()));
    try {
      return await Promise.race([print(browser, html), ended]);
    } finally {
      clearTimeout(limit);
      await browser.close();
    }
  } finally {
    await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}

async function print({ connection }: Browser, html: string): Promise<Buffer> {
  const { targetId } = await connection.root.send('Target.createTarget', { url: 'about:blank' });
  const { sessionId } = await connection.root.send('Target.attachToTarget', { targetId, flatten: true });
  const session = connection.session(sessionId);
  await load(session, html);
  const { data } = await session.send('Page.printToPDF', { ...a4, printBackground: true });
  return Buffer.from(data, 'base64');
}

/** By an answered request: the address of a `data:` page is too short for a report with images. */
async function load(session: BrowserSession, html: string): Promise<void> {
  const loaded = new Promise<void>((resolve) => {
    session.listen({
      'Page.loadEventFired': () => resolve(),
      'Fetch.requestPaused': ({ requestId, request }) => {
        if (request.url !== page) {
          session.post('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
          return;
        }
        session.post('Fetch.fulfillRequest', {
          requestId,
          responseCode: 200,
          responseHeaders: [{ name: 'Content-Type', value: 'text/html; charset=utf-8' }],
          body: Buffer.from(html).toString('base64'),
        });
      },
    });
  });
  await session.send('Emulation.setScriptExecutionDisabled', { value: true });
  await session.send('Page.enable');
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
  await session.send('Page.navigate', { url: page });
  await loaded;
}
