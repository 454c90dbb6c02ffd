import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { afterAll, onTestFinished } from 'vitest';
import { FakeHost } from '../../src/page/shared/fake-bridge.js';
import { findBrowser } from '../../src/platform/browser-program.js';
import { PageFiles } from '../../src/platform/page-files.js';
import { buildBridge, scriptText } from '../../src/platform/page-scripts.js';

const origin = 'https://ulmira.invalid';
const channel = 'ruravo:host';
const members = {
  name: 'ruravo',
  requests: ['invoke', 'pickPaths', 'chooseAgentBundle', 'desktopReady'],
  events: ['onExecutionEvent', 'onAgentStateChanged', 'onSettingsChanged', 'onDesktopNavigate'],
} as const;

export interface Look {
  size?: { width: number; height: number };
  theme?: 'light' | 'dark';
  locale?: 'en' | 'zh-TW';
}

interface Options extends Look {
  host?: FakeHost;
  /** What makes it another window than the main one. */
  hash?: string;
}

/**
 * Opens the built page in a real browser, with a host in memory behind the bridge of the application. Find controls by
 * role and name:
 *
 *     const host = new FakeHost();
 *     const page = await openPage({ host });
 *     await page.getByRole('tab', { name: 'Agents' }).click();
 *     host.send('onSettingsChanged', { ...host.settings, uiLanguage: 'zh-TW' });
 *
 * The page closes when the test ends, which fails if the page reported an error.
 */
export async function openPage(options: Options = {}): Promise<Page> {
  const { host = new FakeHost(), hash = '', size = { width: 1180, height: 820 }, theme = 'light' } = options;
  const [browser, files] = await Promise.all([openBrowser(), buildPage()]);
  const context = await browser.newContext({
    viewport: size,
    colorScheme: theme,
    locale: options.locale ?? 'en',
    reducedMotion: 'reduce',
  });
  await context.route('**/*', async (route) => {
    const { origin: asked, pathname } = new URL(route.request().url());
    await (asked === origin ? route.fulfill(await files.answer(pathname)) : route.abort());
  });

  const page = await context.newPage();
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error)));
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));

  const tell = (message: unknown) =>
    page
      .evaluate(([name, detail]) => void dispatchEvent(new CustomEvent(name, { detail })), [
        channel,
        JSON.stringify(message),
      ] as const)
      .catch(() => {}); // the page has closed meanwhile
  await page.exposeBinding(channel, async (_source, text: string) => {
    const { call } = JSON.parse(text);
    if (!call) return;
    const member: (...args: unknown[]) => Promise<unknown> = Reflect.get(host.object, call.member);
    const answer = await member(...call.args).then(
      (value) => ({ id: call.id, value }),
      (error: Error) => ({ id: call.id, error: error.message }),
    );
    await tell(answer);
  });
  await page.addInitScript(scriptText(buildBridge, channel, members));
  const subscriptions = members.events.map((event) =>
    host.object[event]((payload: unknown) => void tell({ event, payload })),
  );

  onTestFinished(async () => {
    for (const end of subscriptions) end();
    await context.close();
    if (errors.length) throw new Error(`The page reported: ${errors.join('\n')}`);
  });
  await page.goto(`${origin}/${hash}`);
  return page;
}

const sizes = [
  { width: 1180, height: 820 },
  { width: 560, height: 560 },
  { width: 1920, height: 1080 },
];

/**
 * Saves what the page shows now in every size, theme and language, into the folder that ULMIRA_PICTURES names. Without
 * that variable it does nothing, so that tests can call it at every state worth a look.
 */
export async function photograph(page: Page, host: FakeHost, name: string): Promise<void> {
  const folder = process.env.ULMIRA_PICTURES;
  if (!folder) return;
  const { uiLanguage } = host.settings;
  const size = page.viewportSize();
  for (const language of ['en', 'zh-TW'] as const) {
    host.send('onSettingsChanged', { ...host.settings, uiLanguage: language });
    await page.locator(`html[lang=${language}]`).waitFor();
    for (const colorScheme of ['light', 'dark'] as const) {
      await page.emulateMedia({ colorScheme });
      for (const each of sizes) {
        await page.setViewportSize(each);
        await page.screenshot({ path: join(folder, `${name}-${language}-${colorScheme}-${each.width}.png`) });
      }
    }
  }
  host.send('onSettingsChanged', { ...host.settings, uiLanguage });
  await page.emulateMedia({ colorScheme: null });
  if (size) await page.setViewportSize(size);
}

let browser: Promise<Browser> | undefined;

function openBrowser(): Promise<Browser> {
  const args = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  browser ??= findBrowser().then((executablePath) => chromium.launch({ executablePath, args }));
  return browser;
}

let built: Promise<PageFiles> | undefined;
let scratch: string | undefined;

/** A run of all tests has built the page already. Alone, a test file builds the sources at hand for itself. */
function buildPage(): Promise<PageFiles> {
  built ??= (async () => {
    const root = resolve(import.meta.dirname, '../..');
    if (process.env.ULMIRA_PREPARED) return new PageFiles(join(root, 'dist/page'));
    scratch = await mkdtemp(join(tmpdir(), 'ulmira-page-'));
    await build({ configFile: join(root, 'src/page/vite.config.ts'), logLevel: 'warn', build: { outDir: scratch } });
    return new PageFiles(scratch);
  })();
  return built;
}

afterAll(async () => {
  await (await browser)?.close();
  if (scratch) await rm(scratch, { recursive: true, force: true });
});
