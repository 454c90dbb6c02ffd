import { type ChildProcess, spawn } from 'node:child_process';
import { join, relative } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { isInside } from '../kernel/canonical-path.js';
import { CodedError } from '../kernel/errors.js';
import { leftoverGone } from './leftover-browser.js';
import { BrowserConnection } from './protocol.js';
import { systemLocale } from './system-locale.js';

/** What calls the browser's maker all the same: for the time, for models, for search, and about the fields of every form. */
const callsHome = [
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'OptimizationGuideModelDownloading',
  'PreconnectToSearch',
  'AimServerRequestOnStartupEnabled',
  'AutofillServerCommunication',
];
/** Nobody answers there. */
const nowhere = 'http://127.0.0.1:9/';

const flags = [
  '--remote-debugging-pipe',
  // The browser would warn of some of these flags, and of an old system, in a bar above the page.
  '--test-type',
  // What a page remembers is on the disk a second later, not after up to a minute: the browser can crash.
  '--enable-aggressive-domstorage-flushing',
  // Nothing that greets, asks, reports or updates: the profile serves this application only.
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  // Where it would ask for parts of itself, for who is signed in, and for messages.
  `--component-updater=url-source=${nowhere}`,
  `--gaia-url=${nowhere}`,
  `--gcm-checkin-url=${nowhere}`,
  '--disable-domain-reliability',
  '--disable-sync',
  '--disable-quic',
  '--disable-breakpad',
  '--disable-extensions',
  // The browser keeps no passwords here, so it need not ask the user to open a keychain.
  '--password-store=basic',
  '--use-mock-keychain',
  // Sandboxed frames in the process of their page: only there do the shell's scripts and request rules reach them.
  `--disable-features=Translate,IsolateSandboxedIframes,${callsHome.join()}`,
  // The addresses of our own pages, which are answered here.
  '--host-resolver-rules=MAP *.invalid ~NOTFOUND',
  // On Windows, Chrome and Edge may start themselves anew, with other rights or settings, and leave the pipe behind.
  '--do-not-de-elevate',
  '--edge-skip-compat-layer-relaunch',
  // On Windows and macOS, a window below others would count as hidden, which can lock the application.
  '--disable-backgrounding-occluded-windows',
];

/** Some browsers of Linux come without the user's language, and would tell their pages that it is English. */
const languages = () => (process.platform === 'linux' ? [`--accept-lang=${systemLocale()},en`] : []);

/** What the browser gets of our environment: it needs nothing of what the host was given to sign in elsewhere. */
const environment = (): NodeJS.ProcessEnv =>
  Object.fromEntries(Object.entries(process.env).filter(([name]) => !/(KEY|TOKEN|SECRET|PASSWORD)$/i.test(name)));

/** What lies in a Windows user's roaming folder is copied at each sign-in, and a cache is not worth that. */
function localCache(profile: string): string[] {
  const { APPDATA, LOCALAPPDATA } = process.env;
  if (process.platform !== 'win32' || !APPDATA || !LOCALAPPDATA || !isInside(APPDATA, profile)) return [];
  return [`--disk-cache-dir=${join(LOCALAPPDATA, relative(APPDATA, profile))}`];
}

const CLOSE_MS = 5_000;
const ANSWER_MS = 60_000;
/** What the browser writes when it may not listen. Its window would stay empty for good. */
const REFUSAL = 'remote debugging is disallowed';
const FORBIDDEN =
  'Your organization forbids it to listen to this application (its policy RemoteDebuggingAllowed). Name another browser in RURAVO_BROWSER.';
const SILENT = 'It has not answered for a minute. Start again, or name another browser in RURAVO_BROWSER.';

export interface BrowserOptions {
  program: string;
  /** The folder in which the browser keeps its state. One running browser for each. */
  profile: string;
  headless: boolean;
  args?: readonly string[];
  /** Called when the browser has been started, which takes a while until it answers. */
  onSpawn?: (browser: Browser) => void;
}

/** A running browser of our own. It ends with this process, even when that is killed. */
export class Browser {
  readonly connection: BrowserConnection;
  /** Resolves when the process has ended, with what it wrote last to standard error. */
  readonly ended: Promise<string>;
  #running = true;
  /** Why we have ended it. */
  #obstacle: string | undefined;
  #closing: Promise<void> | undefined;

  private constructor(private readonly child: ChildProcess) {
    const [, , stderr, input, output] = child.stdio as [null, null, Readable, Writable, Readable];
    this.connection = new BrowserConnection(input, output);
    let lastWords = '';
    stderr.on('data', (chunk) => {
      const words = `${lastWords}${chunk}`;
      lastWords = words.slice(-500);
      if (words.includes(REFUSAL)) this.#giveUp(FORBIDDEN);
    });
    this.ended = new Promise((resolve) => {
      child.on('error', (error) => resolve(error.message));
      child.on('exit', () => {
        this.#running = false;
        resolve(this.#obstacle ?? lastWords);
      });
    });
  }

  /** Resolves when the browser answers. */
  static async start(options: BrowserOptions): Promise<Browser> {
    await leftoverGone(options.profile);
    const browser = Browser.spawn(options);
    const answer = browser.failure();
    options.onSpawn?.(browser);
    const failure = await answer;
    if (failure === undefined) return browser;
    throw new CodedError('browser-failed', `${options.program} did not start. ${failure.trim()}`.trim());
  }

  /** Starts the browser of a profile that nobody has. */
  static spawn({ program, profile, headless, args = [] }: BrowserOptions): Browser {
    const asRoot = process.platform === 'linux' && process.getuid?.() === 0 ? ['--no-sandbox'] : []; // else Chromium refuses
    const own = [`--user-data-dir=${profile}`, ...localCache(profile), ...(headless ? ['--headless'] : []), ...args];
    const child = spawn(
      program,
      [...flags, ...languages(), ...asRoot, ...own],
      // A group of its own: Ctrl+C in the terminal asks the host to quit, not the browser.
      {
        env: environment(),
        stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
        detached: process.platform !== 'win32',
      },
    );
    return new Browser(child);
  }

  /** Resolves when the browser answers, or has ended without: then with its last words. One that stays silent is ended. */
  async failure(): Promise<string | undefined> {
    const killer = setTimeout(() => this.#giveUp(SILENT), ANSWER_MS);
    const answer = this.connection.root.send('Browser.getVersion').then(() => undefined);
    const failure = await Promise.race([answer, this.ended]).catch(() => this.ended);
    clearTimeout(killer);
    return failure;
  }

  /** Lets the browser save its state; one that does not end by then is killed. */
  close(): Promise<void> {
    this.#closing ??= this.#close();
    return this.#closing;
  }

  async #close(): Promise<void> {
    this.connection.root.post('Browser.close');
    const killer = setTimeout(() => this.#kill(), CLOSE_MS);
    await this.ended;
    clearTimeout(killer);
  }

  #giveUp(obstacle: string): void {
    this.#obstacle = obstacle;
    this.#kill();
  }

  #kill(): void {
    if (!this.#running || this.child.pid === undefined) return;
    if (process.platform === 'win32') this.child.kill();
    else process.kill(-this.child.pid, 'SIGKILL');
  }
}
