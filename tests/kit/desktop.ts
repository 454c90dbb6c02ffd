import { type Browser, chromium, type Page } from 'playwright-core';
import { onTestFinished, vi } from 'vitest';
import { freePort } from '../../src/platform/free-port.fixture.js';
import { Application } from './application.js';

/**
 * A real application with its windows in a browser that shows nothing:
 *
 *     const desktop = await startDesktop();
 *     const page = await desktop.window('Ulmira');
 *     await page.getByText('Configuration').click();
 *
 * What it has to find when it starts is put there by `prepare`.
 */
export async function startDesktop(
  environment: Record<string, string> = {},
  prepare: (application: Application) => Promise<unknown> = async () => {},
): Promise<Desktop> {
  const port = await freePort();
  const variables = { RURAVO_DESKTOP: 'headless', RURAVO_DESKTOP_DEBUG_PORT: String(port), ...environment };
  const application = await Application.create(variables);
  const desktop = new Desktop(application, port);
  onTestFinished(() => desktop.remove());
  await prepare(application);
  await application.start();
  return desktop;
}

export class Desktop {
  #driver: Browser | undefined;

  constructor(
    readonly application: Application,
    private readonly port: number,
  ) {}

  /** The page of the open window with that title. */
  window(title: string): Promise<Page> {
    return vi.waitFor(
      async () => {
        const titles: string[] = [];
        for (const page of await this.#pages()) {
          titles.push(await page.title());
          if (titles.at(-1) === title) return page;
        }
        throw new Error(`There is no window ${title}, but these: ${titles.join(', ') || 'none'}.`);
      },
      { timeout: 60_000, interval: 50 },
    );
  }

  async titles(): Promise<string[]> {
    return Promise.all((await this.#pages()).map((page) => page.title()));
  }

  /**
   * The browser ends with its last window, and the next one starts another. A driver that connects while a page is being
   * loaded may wait for it for ever; its next attempt succeeds.
   */
  async #pages(): Promise<Page[]> {
    if (!this.#driver?.isConnected()) {
      this.#driver = await chromium.connectOverCDP(`http://127.0.0.1:${this.port}`, { timeout: 10_000 });
    }
    return this.#driver.contexts().flatMap((context) => context.pages());
  }

  async remove(): Promise<void> {
    await this.#driver?.close();
    await this.application.stop(); // without a warning the browser would go on writing for a while
    await this.application.remove();
  }
}
