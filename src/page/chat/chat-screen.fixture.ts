import type { Locator, Page } from 'playwright-core';

/** The chat with the assistant in a browser, its controls found as its users find them. */
export class ChatScreen {
  readonly input: Locator;
  readonly log: Locator;
  readonly replies: Locator;

  constructor(readonly page: Page) {
    this.input = page.getByRole('textbox', { name: 'Message Ask Ulmira' });
    this.log = page.getByRole('region', { name: 'Conversation' });
    this.replies = this.log.getByRole('article').filter({ hasText: 'Ask Ulmira' });
  }

  button(name: string): Locator {
    return this.page.getByRole('button', { name, exact: true });
  }

  /** Resolves when the turn has begun. The text must be new to the conversation. */
  async send(text: string): Promise<void> {
    await this.input.fill(text);
    await this.input.press('Enter');
    await this.log.getByText(text, { exact: true }).waitFor();
  }
}
