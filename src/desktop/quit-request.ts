import type { SettingsSchema } from '../contracts/settings/settings.js';
import type { Dialogs } from '../platform/desktop.js';
import type { HostTexts } from './texts.js';

export interface QuitParts {
  readonly system: { readonly dialogs: Pick<Dialogs, 'confirm'> };
  readonly settings: () => SettingsSchema;
  readonly texts: () => HostTexts;
  /** Ends the application. */
  readonly quit: () => void;
}

/** The user's wish to end the application, which is asked about when that would stop work. */
export class QuitRequest {
  /** The application is about to end. */
  granted = false;
  #asking = false;

  constructor(private readonly parts: QuitParts) {}

  async make(isBusy: boolean): Promise<void> {
    if (this.#asking || this.granted) return;
    this.#asking = true;
    try {
      if (isBusy && !(await this.#userAgrees())) return;
      this.granted = true;
      this.parts.quit();
    } finally {
      this.#asking = false;
    }
  }

  /** Where no dialog can be shown, the wish holds without a question. */
  async #userAgrees(): Promise<boolean> {
    const { system, settings, texts } = this.parts;
    const question = { title: settings().brandName, ...texts().quitWhileWorking };
    return (await system.dialogs.confirm(question)) ?? true;
  }
}
