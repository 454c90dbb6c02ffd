import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import { BrowserWindows, type WindowsOptions } from './browser-windows.js';
import type { AppWindow, OutsideRule, PageCall } from './desktop.js';
import { browserProfile } from './desktop-mode.js';
import { PageFiles } from './page-files.js';
import { PageRequests } from './page-requests.js';

const html = '<!doctype html><title>Lab</title><h1>Lab</h1><script type="module" src="/lab.js"></script>';
/** The page's policy forbids to run a text, so what the test wants to run becomes a file of the page. */
const script = `
  ruravo.onRun(async ({ file, args }) => {
    const { default: run } = await import(file);
    const answer = await Promise.resolve(run(...args)).then((value) => ({ value }), (error) => ({ error: String(error) }));
    ruravo.ran(answer);
  });
  ruravo.ready();
`;

type Run = { value?: unknown; error?: string };

/** Windows with a page that does what the test asks of it, and a host that takes down what the page asks. */
export class Lab {
  readonly calls: (PageCall & { window: AppWindow })[] = [];
  readonly addresses: string[] = [];
  readonly windows: BrowserWindows;
  /** What the page gets for its `ask`. */
  answer = async (asked: unknown): Promise<unknown> => asked;
  readonly #ready = new WeakSet<AppWindow>();
  #files = 0;
  #ran: (run: Run) => void = () => {};

  private constructor(
    readonly folder: string,
    options: Partial<WindowsOptions> & { outside?: OutsideRule },
  ) {
    const files = new PageFiles(folder);
    this.windows = new BrowserWindows({
      profile: browserProfile(folder),
      headless: true,
      requests: new PageRequests('https://lab.invalid', files, options.outside ?? (() => undefined)),
      bridge: { name: 'ruravo', requests: ['ready', 'ran', 'ask'], events: ['onRun', 'onNews'] },
      host: {
        onCall: async (window, call) => {
          if (call.member === 'ready') this.#ready.add(window);
          else if (call.member === 'ran') this.#ran(call.args[0] as Run);
          else {
            this.calls.push({ window, ...call });
            return this.answer(call.args[0]);
          }
        },
        onOpen: (_, address) => void this.addresses.push(address),
      },
      ...options,
    });
  }

  /** Another lab on the same folder finds what the first has left there. */
  static async open(options: Partial<WindowsOptions> & { outside?: OutsideRule; folder?: string } = {}): Promise<Lab> {
    const folder = options.folder ?? (await mkdtemp(join(tmpdir(), 'ulmira-lab-')));
    await writeFile(join(folder, 'index.html'), html);
    await writeFile(join(folder, 'lab.js'), script);
    return new Lab(folder, options);
  }

  /** Opens a window and waits until its page runs. */
  async window(name = 'lab', hash?: string): Promise<AppWindow> {
    const window = this.windows.open({ name, width: 800, height: 600, hash });
    await window.opened;
    await this.ready(window);
    return window;
  }

  async ready(window: AppWindow): Promise<void> {
    await vi.waitFor(() => this.#ready.has(window) || Promise.reject(new Error('The page does not run.')));
  }

  /** Runs a function in the page and gives its result. It sees the page and its parameters only. */
  async run<Args extends unknown[], Result>(
    window: AppWindow,
    run: (...args: Args) => Result | Promise<Result>,
    ...args: Args
  ): Promise<Result> {
    return (await this.#run(window, String(run), args)) as Result;
  }

  /** Runs what makes the page load anew, a moment after the page has answered, and waits until it is there again. */
  async leave<Args extends unknown[]>(
    window: AppWindow,
    leave: (...args: Args) => void = () => location.reload(),
    ...args: Args
  ): Promise<void> {
    this.#ready.delete(window);
    await this.#run(window, `(...args) => void setTimeout(${leave}, 20, ...args)`, args);
    await this.ready(window);
  }

  async #run(window: AppWindow, source: string, args: unknown[]): Promise<unknown> {
    const file = `run-${++this.#files}.js`;
    await writeFile(join(this.folder, file), `export default ${source}`);
    const ran = new Promise<Run>((resolve) => {
      this.#ran = resolve;
    });
    await window.send('onRun', { file: `/${file}`, args });
    const { value, error } = await ran;
    if (error !== undefined) throw new Error(error);
    return value;
  }

  async close(): Promise<void> {
    await this.windows.close();
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
