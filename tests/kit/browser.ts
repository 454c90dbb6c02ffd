import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import * as esbuild from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { afterAll, beforeAll, onTestFinished } from 'vitest';
import { pageBridge } from '../../src/contracts/desktop/page-bridge.js';
import { FakeHost } from '../../src/page/shared/bridge.fixture.js';
import { findBrowser } from '../../src/platform/browser-program.js';
import { PageFiles } from '../../src/platform/page-files.js';
import { buildBridge, scriptText } from '../../src/platform/page-scripts.js';

const origin = 'https://ulmira.invalid';
const channel = 'ruravo:host';

interface Options {
  host?: FakeHost;
  size?: { width: number; height: number };
  theme?: 'light' | 'dark';
  /** The language of the computer. */
  locale?: 'en' | 'zh-TW';
  /** What makes it another window than the main one. */
  hash?: string;
  /** A module that is shown in place of the application, for tests of single parts. */
  main?: string;
  /** The test brings about an error that the page reports. */
  mayFail?: boolean;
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
  if (options.main) {
    const body = await bundle(options.main);
    await context.route('**/assets/index-*.js', (route) => route.fulfill({ contentType: 'text/javascript', body }));
  }

  const page = await context.newPage();
  page.setDefaultTimeout(30_000); // sooner than the test's own limit, and it names what was missing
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
  await page.addInitScript(scriptText(buildBridge, channel, pageBridge));
  const subscriptions = pageBridge.events.map((event) =>
    host.object[event]((payload: unknown) => void tell({ event, payload })),
  );

  onTestFinished(async () => {
    for (const end of subscriptions) end();
    await context.close();
    if (errors.length && !options.mayFail) throw new Error(`The page reported: ${errors.join('\n')}`);
  });
  await page.goto(`${origin}/${hash}`);
  return page;
}

const mainSizes = [
  { width: 1180, height: 820 },
  { width: 560, height: 560 },
  { width: 1920, height: 1080 },
];

/**
 * Saves what the page shows now in every size, theme and language, into the folder that ULMIRA_PICTURES names. Without
 * that variable it does nothing, so that tests can call it at every state worth a look.
 */
export async function photograph(page: Page, host: FakeHost, name: string, sizes = mainSizes): Promise<void> {
  const folder = process.env.ULMIRA_PICTURES;
  if (!folder) return;
  const size = page.viewportSize();
  const speak = async (uiLanguage: 'en' | 'zh-TW') => {
    host.send('onSettingsChanged', { ...host.settings, uiLanguage });
    await page.locator(`html[lang=${uiLanguage}]`).waitFor();
  };
  const before = await page.locator('html').getAttribute('lang');
  for (const language of ['en', 'zh-TW'] as const) {
    await speak(language);
    for (const colorScheme of ['light', 'dark'] as const) {
      await page.emulateMedia({ colorScheme });
      for (const each of sizes) {
        await page.setViewportSize(each);
        await page.screenshot({ path: join(folder, `${name}-${each.width}-${colorScheme}-${language}.png`) });
      }
    }
  }
  await speak(before === 'zh-TW' ? 'zh-TW' : 'en');
  await page.emulateMedia({ colorScheme: null });
  if (size) await page.setViewportSize(size);
}

async function bundle(main: string): Promise<string> {
  const define = { 'process.env.NODE_ENV': '"development"' };
  const loader = { '.css': 'empty' } as const; // the page has its styles already
  const built = await esbuild.build({ entryPoints: [main], bundle: true, write: false, format: 'esm', define, loader });
  return built.outputFiles[0]?.text ?? '';
}

let browser: Promise<Browser> | undefined;

function openBrowser(): Promise<Browser> {
  const args = [
    '--blink-settings=allowScriptsToCloseWindows=true', // as the windows of the application can
    '--host-resolver-rules=MAP * ~NOTFOUND,EXCLUDE 127.0.0.1,EXCLUDE localhost', // nothing leaves this computer
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
  browser ??= findBrowser().then((executablePath) => chromium.launch({ executablePath, args }));
  return browser;
}

let built: Promise<PageFiles> | undefined;
let scratch: string | undefined;

/**
 * A run of all tests has built the page already. Alone, a test file builds the sources at hand for itself, with React's
 * own warnings, which are errors here.
 */
function buildPage(): Promise<PageFiles> {
  built ??= (async () => {
    const root = resolve(import.meta.dirname, '../..');
    if (process.env.ULMIRA_PREPARED) return new PageFiles(join(root, 'dist/page'));
    scratch = await mkdtemp(join(tmpdir(), 'ulmira-page-'));
    const configFile = join(root, 'src/page/vite.config.ts');
    await build({ configFile, mode: 'development', logLevel: 'error', build: { outDir: scratch } });
    return new PageFiles(scratch);
  })();
  return built;
}

// Registered for the test file that imports this one: its first test does not pay for both.
beforeAll(() => Promise.all([openBrowser(), buildPage()]));
afterAll(async () => {
  await (await browser)?.close();
  if (scratch) await rm(scratch, { recursive: true, force: true });
});
