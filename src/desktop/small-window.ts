import type { AppWindow } from '../platform/desktop.js';
import { inBackground } from './in-background.js';
import type { SmallWindowKind } from './windows/application-windows.js';

/** The one small window, in which the user unlocks the application or changes its password. */
export class SmallWindow {
  #window: AppWindow | undefined;

  constructor(private readonly open: (kind: SmallWindowKind) => AppWindow) {}

  is(window: AppWindow): boolean {
    return window === this.#window;
  }

  /** A window that is open already comes to the front, whatever it is for. */
  async show(kind: SmallWindowKind): Promise<void> {
    const window = this.#window ?? this.#openNew(kind);
    await window.opened;
    await window.show();
  }

  async hide(): Promise<void> {
    await this.#window?.hide();
  }

  close(): void {
    const window = this.#window;
    this.#window = undefined;
    if (window) inBackground(window.close());
  }

  #openNew(kind: SmallWindowKind): AppWindow {
    const window = this.open(kind);
    this.#window = window;
    window.once('closed', () => {
      if (this.#window === window) this.#window = undefined;
    });
    return window;
  }
}
