import { APPLICATION_NAME } from '../../contracts/application.js';
import { firstQuestions, type PageEvents } from '../../contracts/desktop/page-bridge.js';
import { fileName } from '../../contracts/file-name.js';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import type { AppWindow, Windows } from '../../platform/desktop.js';
import type { HostTexts } from '../texts.js';
import type { ReportImageScope } from './image-scope.js';

export interface WindowParts {
  readonly windows: Windows;
  readonly settings: () => SettingsSchema;
  readonly texts: () => HostTexts;
}

/** A window that shows one output file. */
export interface Preview {
  readonly path: string;
  readonly images: ReportImageScope;
}

/** What the small window is for: to unlock the application, or to change its password. */
export type SmallWindowKind = 'desktopLock' | 'desktopSecurity';

/** The windows of the application. All show the same page, which learns from its address what it is to be. */
export class ApplicationWindows {
  #main: AppWindow | undefined;
  readonly #previews = new Map<AppWindow, Preview>();

  constructor(private readonly parts: WindowParts) {}

  get main(): AppWindow | undefined {
    return this.#main;
  }

  /** The windows that show something of the user's. */
  get content(): readonly AppWindow[] {
    return [...(this.#main ? [this.#main] : []), ...this.#previews.keys()];
  }

  previewOf(window: AppWindow): Preview | undefined {
    return this.#previews.get(window);
  }

  openMain(): AppWindow {
    const window = this.parts.windows.open({
      name: 'main',
      width: 1180,
      height: 820,
      title: APPLICATION_NAME,
      firstCalls: firstQuestions.map((question) => ['invoke', question] as const),
      firstLook: { container: '#root', part: 'header' },
    });
    this.#main = window;
    window.once('closed', () => {
      if (this.#main === window) this.#main = undefined;
    });
    return window;
  }

  openPreview(path: string, uiLanguage: string, images: ReportImageScope): AppWindow {
    const title = this.parts.texts().previewWindow(fileName(path));
    const hash = `#${new URLSearchParams({ outputPreview: path, uiLanguage })}`;
    const window = this.parts.windows.open({ name: 'preview', width: 1280, height: 900, title, hash });
    this.#previews.set(window, { path, images });
    window.once('closed', () => void this.#previews.delete(window));
    return window;
  }

  openSmall(kind: SmallWindowKind): AppWindow {
    const { windows, settings, texts } = this.parts;
    const title = kind === 'desktopLock' ? texts().unlockWindow(APPLICATION_NAME) : texts().passwordWindow;
    const hash = `#${kind}&uiLanguage=${settings().uiLanguage ?? 'system'}`;
    return windows.open({ name: kind, width: 460, height: 540, title, hash });
  }

  /** For when what previews show lies in a folder that is no longer the one in use. */
  closePreviews(): void {
    for (const window of this.#previews.keys()) void window.close();
  }

  /** Tells every window. */
  publish<Name extends keyof PageEvents>(event: Name, payload: PageEvents[Name]): void {
    for (const window of this.parts.windows.all) void window.send(event, payload);
  }
}
