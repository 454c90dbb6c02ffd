import { resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { openPage } from '../../../tests/kit/browser.js';
import { FakeHost } from '../shared/bridge.fixture.js';

const main = resolve(import.meta.dirname, 'report-page.fixture.tsx');
export const sha256 = 'a'.repeat(64);

interface Options {
  host?: FakeHost;
  path?: string;
  /** Further parts of the address. */
  hash?: string;
  mayFail?: boolean;
}

/** A window with a report, as its reader uses it. */
export class ReportPage {
  private constructor(
    readonly host: FakeHost,
    readonly page: Page,
  ) {}

  static async open(document: object | string, more: Options = {}): Promise<ReportPage> {
    const { host = new FakeHost(), path = 'a.ui.json', hash = '', mayFail = false } = more;
    const content = typeof document === 'string' ? document : JSON.stringify(document);
    host.answers['output.read'] = ({ path }) => ({
      path,
      text: content,
      sha256,
      totalBytes: content.length,
      nextCursor: null,
      complete: true,
      attribution: null,
      revision: null,
    });
    const page = await openPage({ host, main, hash: `#path=${path}${hash}`, mayFail });
    await page.locator('main > *').first().waitFor();
    return new ReportPage(host, page);
  }

  region(name: string) {
    return this.page.getByRole('region', { name, exact: true });
  }

  button(name: string) {
    return this.page.getByRole('button', { name, exact: true });
  }

  async choose(field: string, option: string) {
    await this.page.getByRole('combobox', { name: field, exact: true }).click();
    await this.page.getByRole('option', { name: option, exact: true }).click();
  }

  /** What a question reads that was last prepared. */
  question() {
    return this.page.getByLabel('Report follow-up').inputValue();
  }

  async speak(uiLanguage: 'en' | 'zh-TW') {
    this.host.send('onSettingsChanged', { ...this.host.settings, uiLanguage });
    await this.page.locator(`html[lang=${uiLanguage}]`).waitFor();
  }

  focused() {
    return this.page.evaluate(() => document.activeElement?.ariaLabel);
  }
}
