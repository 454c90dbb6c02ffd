import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Browser } from './browser.js';
import { snapFolder, startAny } from './browser-program.js';
import { BrowserGone, type BrowserSession } from './protocol.js';

const address = 'https://document.invalid/';
const LIMIT_MS = 60_000;
const a4 = { paperWidth: 8.27, paperHeight: 11.69 };
/** What an A4 page has room for between its margins, in pixels of the page. */
const paper = { width: 715, height: 1_040, deviceScaleFactor: 1, mobile: false };

/**
 * Prints an HTML page in UTF-8 on A4, in a browser of its own that knows nothing of the application and keeps nothing.
 * Scripts do not run and no address is loaded; what the page shows it carries in itself.
 */
export async function printPdf(page: Uint8Array): Promise<Uint8Array> {
  const folder = snapFolder() ?? tmpdir();
  await mkdir(folder, { recursive: true });
  const profile = await mkdtemp(join(folder, 'ulmira-pdf-'));
  try {
    const args = ['--no-startup-window'];
    const browser = await startAny((program) => Browser.start({ program, profile, headless: true, args }));
    const limit = setTimeout(() => void browser.close(), LIMIT_MS);
    const ended = browser.ended.then(() => Promise.reject(new BrowserGone()));
    try {
      return await Promise.race([print(browser, page), ended]);
    } finally {
      clearTimeout(limit);
      await browser.close();
    }
  } finally {
    await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}

async function print({ connection }: Browser, page: Uint8Array): Promise<Buffer> {
  const { targetId } = await connection.root.send('Target.createTarget', { url: 'about:blank' });
  const { sessionId } = await connection.root.send('Target.attachToTarget', { targetId, flatten: true });
  const session = connection.session(sessionId);
  await load(session, page);
  const scale = await fittingScale(session);
  const { data } = await session.send('Page.printToPDF', { ...a4, scale, printBackground: true });
  const pdf = Buffer.from(data, 'base64');
  if (!pdf.toString('latin1', 0, 5).startsWith('%PDF-')) throw new Error('PDF rendering failed.');
  return pdf;
}

/** The browser cuts off what is too wide: the last months of a year, or the end of a number. */
async function fittingScale(session: BrowserSession): Promise<number> {
  await session.send('Emulation.setEmulatedMedia', { media: 'print' });
  await session.send('Emulation.setDeviceMetricsOverride', paper);
  const { cssContentSize } = await session.send('Page.getLayoutMetrics');
  return Math.max(0.1, Math.min(1, paper.width / cssContentSize.width));
}

/** By an answered request: the address of a `data:` page is too short for a report with images. */
async function load(session: BrowserSession, page: Uint8Array): Promise<void> {
  const loaded = new Promise<void>((resolve) => {
    session.listen({
      'Page.loadEventFired': () => resolve(),
      'Fetch.requestPaused': ({ requestId, request }) => {
        if (request.url !== address) {
          session.post('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
          return;
        }
        session.post('Fetch.fulfillRequest', {
          requestId,
          responseCode: 200,
          responseHeaders: [{ name: 'Content-Type', value: 'text/html; charset=utf-8' }],
          body: Buffer.from(page).toString('base64'),
        });
      },
    });
  });
  await session.send('Emulation.setScriptExecutionDisabled', { value: true });
  await session.send('Page.enable');
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
  await session.send('Page.navigate', { url: address });
  await loaded;
}
