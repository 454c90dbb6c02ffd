import { fileURLToPath } from 'node:url';
import type { SettingsSchema } from '../contracts/settings/settings.js';
import { programFile } from '../kernel/program-file.js';
import type { Desktop, Tray, TrayContent, TrayEntry } from '../platform/desktop.js';
import type { DesktopLock } from './application-lock.js';
import { inBackground } from './in-background.js';
import type { HostTexts } from './texts.js';

/** What the user can do from the tray. */
export interface TrayActions {
  show(): Promise<void>;
  hide(): Promise<void>;
  lockNow(): Promise<void>;
  openSecurity(): Promise<void>;
  quit(): Promise<void>;
}

export interface TrayParts {
  readonly system: Pick<Desktop, 'openTray'>;
  readonly lock: Pick<DesktopLock, 'passwordSet'>;
  readonly settings: () => SettingsSchema;
  readonly texts: () => HostTexts;
}

const icons: Partial<Record<NodeJS.Platform, string>> = { darwin: 'trayTemplate.png', win32: 'tray.ico' };

const icon = () =>
  fileURLToPath(programFile(`../../resources/${icons[process.platform] ?? 'tray.png'}`, import.meta.url));

/** The application's icon in the tray, where there is one. */
export class TrayIcon {
  #tray: Tray | undefined;
  #closed = false;

  constructor(
    private readonly actions: TrayActions,
    private readonly parts: TrayParts,
  ) {}

  get available(): boolean {
    return this.#tray !== undefined;
  }

  /** Without a tray the application does without. */
  async open(): Promise<void> {
    const onActivate = () => inBackground(this.actions.show());
    const tray = await this.parts.system.openTray({ ...this.#content(), icon: icon(), onActivate });
    if (this.#closed) tray?.close();
    else this.#tray = tray;
    this.update();
  }

  /** Call it when the language, the lock or the password has changed. */
  update(): void {
    this.#tray?.update(this.#content());
  }

  close(): void {
    this.#closed = true;
    this.#tray?.close();
  }

  #content(): TrayContent {
    const { settings, texts, lock } = this.parts;
    const { brandName } = settings();
    const { show, hide, lock: lockNow, passwordSettings, quit } = texts();
    const entry = (label: string, action: () => Promise<void>, enabled = true): TrayEntry => ({
      label,
      enabled,
      onClick: () => inBackground(action()),
    });
    return {
      tooltip: brandName,
      menu: [
        entry(show(brandName), () => this.actions.show()),
        entry(hide, () => this.actions.hide()),
        entry(lockNow, () => this.actions.lockNow(), lock.passwordSet),
        entry(passwordSettings, () => this.actions.openSecurity()),
        'separator',
        entry(quit(brandName), () => this.actions.quit()),
      ],
    };
  }
}
