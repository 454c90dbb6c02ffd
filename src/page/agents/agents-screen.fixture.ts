import type { Locator, Page } from 'playwright-core';

/** The page of all agents in a browser, its controls found as its users find them. */
export class AgentsScreen {
  constructor(readonly page: Page) {}

  async open(): Promise<this> {
    await this.page.getByRole('tab', { name: 'Agents' }).click();
    await this.row('Ask Ulmira').waitFor();
    return this;
  }

  row(name: string): Locator {
    return this.page.getByRole('row').filter({ has: this.page.getByText(name, { exact: true }) });
  }

  button(name: string): Locator {
    return this.page.getByRole('button', { name, exact: true });
  }

  /** Chooses from the menu of an agent: "Export Agent", or "Manage" and then "Delete". */
  async choose(agent: string, ...entries: string[]): Promise<void> {
    await this.button(`More actions for ${agent}`).click();
    for (const entry of entries) await this.page.getByRole('menuitem', { name: entry }).click();
  }
}
