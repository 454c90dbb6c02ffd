import type { DesktopStatusSchema } from '../contracts/desktop/desktop.js';
import { isOfficePath } from '../contracts/outputs/output-result.js';
import type { AppWindow, Desktop } from '../platform/desktop.js';
import { BrowserGone } from '../platform/protocol.js';
import type { DesktopLock } from './application-lock.js';
import { inBackground, tellFailure } from './in-background.js';
import { Navigation } from './navigation.js';
import { dialogOf, type Question } from './question.js';
import { type QuitParts, QuitRequest } from './quit-request.js';
import { SmallWindow } from './small-window.js';
import { TrayIcon } from './tray-icon.js';
import type { ApplicationWindows } from './windows/application-windows.js';
import { ReportImageScope } from './windows/image-scope.js';
import { WorkNotices } from './work-notices.js';

export interface DesktopParts extends QuitParts {
  readonly lock: DesktopLock;
  readonly system: Pick<
    Desktop,
    'dialogs' | 'followPower' | 'mode' | 'openFile' | 'openNotices' | 'openTray' | 'revealFile'
  >;
  readonly windows: ApplicationWindows;
}

/** What agents do, as far as the desktop has to know. */
export interface Work {
  isBusy(): boolean;
  /** The user is there, and may ask an agent any moment. */
  expect(): void;
  /** Fails when nobody knows the execution any more. */
  status(executionId: string): { readonly target: { readonly id: string } };
  /** `show` gets the absolute path of a published file. Fails when there is none, and when `show` does. */
  showOutput(path: string, show: (file: string) => Promise<void>): Promise<void>;
}

const LOOK_MS = 1_000;
/** Whoever has pressed no key for so long looks up before the next one. */
const PAUSE_MS = 2_000;
/** Whoever has not come after so long has not seen the notice. */
const AWAY_MS = 30_000;
const TICK_MS = 100;
/** Windows keeps its dialogs in front of our windows. */
const canBeCovered = process.platform !== 'win32';

/** Makes the application a part of the desktop: when its windows show, hide, lock and end, and what it tells meanwhile. */
export class DesktopService {
  readonly notices: WorkNotices;
  readonly #navigation: Navigation;
  readonly #tray: TrayIcon;
  readonly #small: SmallWindow;
  readonly #quit: QuitRequest;
  #work: Work | undefined;
  #activeAt = performance.now();
  #timer: NodeJS.Timeout | undefined;
  /** Ends with the next key or button that the user presses in a window. */
  #untilPress = new AbortController();
  /** Ends what must not stay on the screen while the application is locked. */
  #locking = new AbortController();

  constructor(private readonly parts: DesktopParts) {
    const { system, windows, settings, texts, lock } = parts;
    this.notices = new WorkNotices({
      settings,
      texts,
      isWatched: () => !this.locked && windows.main?.focused === true,
      agentOf: (executionId) => this.#work?.status(executionId).target.id,
      onClick: (target) => {
        this.#navigation.target = target;
        inBackground(this.show());
      },
    });
    this.#navigation = new Navigation((target) => void windows.main?.send('onDesktopNavigate', target));
    this.#tray = new TrayIcon(this, { system, settings, texts, lock });
    this.#quit = new QuitRequest(parts);
    this.#small = new SmallWindow((kind) => {
      const window = windows.openSmall(kind);
      window.on('activity', this.#onActivity);
      return window;
    });
  }

  get locked(): boolean {
    return this.parts.lock.locked;
  }

  get quitting(): boolean {
    return this.#quit.granted;
  }

  isAuxiliary(window: AppWindow): boolean {
    return this.#small.is(window);
  }

  status(): DesktopStatusSchema {
    const { lock, windows } = this.parts;
    return {
      locked: lock.locked,
      passwordSet: lock.passwordSet,
      trayAvailable: this.#tray.available,
      notificationSupported: this.notices.supported,
      notificationStatus: this.notices.status,
      retryAfterSeconds: lock.retryAfterSeconds,
      idleSeconds: Math.max(0, Math.floor((performance.now() - this.#activeAt) / 1_000)),
      visible: windows.main?.visible ?? false,
    };
  }

  /** Resolves when it has found what this desktop offers. */
  async start(): Promise<void> {
    const { system, lock } = this.parts;
    this.#timer = setInterval(() => inBackground(this.#look()), LOOK_MS).unref();
    const power = system.followPower();
    power.on('resume', () => {
      this.#activeAt = performance.now();
    });
    power.on('lock', () => {
      if (lock.passwordSet && !this.quitting) inBackground(this.lockNow());
    });
    await Promise.all([this.#tray.open(), this.notices.open(system)]);
  }

  /** From now on, the desktop knows what agents do. */
  follow(work: Work): void {
    this.#work = work;
    if (this.#navigation.pageIsReady) work.expect();
  }

  /** Whether the user can see the main window. */
  get isShown(): boolean {
    return !this.locked && this.parts.windows.main?.visible === true;
  }

  settingsChanged(): void {
    this.#activeAt = performance.now();
    this.#tray.update();
  }

  /** Brings the main window to the front; while locked, the one for unlocking. Fails when no window can be opened. */
  async show(): Promise<void> {
    this.#activeAt = performance.now();
    if (this.locked) return this.#small.show('desktopLock');
    const isThere = await this.#showMain().catch((error) => {
      if (error instanceof BrowserGone) return false;
      throw error;
    });
    if (this.locked || this.quitting) return; // meanwhile
    if (!isThere) await this.#showMain(); // the browser died a moment ago; another one starts
    this.#navigation.deliver();
  }

  /** Tells whether the window is still there. */
  async #showMain(): Promise<boolean> {
    const main = this.parts.windows.main ?? this.#openMain();
    await main.opened;
    if (!this.locked) await main.show();
    return !main.closed;
  }

  async hide(): Promise<void> {
    const { lock, windows, settings } = this.parts;
    if (settings().desktop.lockOnHide && lock.passwordSet) await this.lockNow(false);
    try {
      await Promise.all(windows.content.map((window) => window.hide()));
    } finally {
      // Without a tray, the window for unlocking is the only way in.
      if (this.locked && !this.#tray.available) await this.show();
      else await this.#small.hide();
    }
  }

  /** Fails without a password. */
  async lockNow(show = true): Promise<void> {
    const { lock, windows } = this.parts;
    if (!lock.locked) {
      lock.lock();
      this.#locking.abort();
      this.#locking = new AbortController();
      this.notices.clear();
      this.#tray.update();
      this.#small.close();
      await Promise.all(windows.content.map(conceal));
    }
    if (show) await this.show();
  }

  async unlock(password: string): Promise<void> {
    const { lock, windows } = this.parts;
    await lock.unlock(password);
    this.#tray.update();
    for (const window of windows.content) await window.conceal(false);
    await this.show().catch(tellFailure); // it is unlocked all the same
    this.#small.close(); // not before: the browser would end with its last window
  }

  async changePassword(currentPassword: string, newPassword: string | null): Promise<void> {
    await this.parts.lock.change(currentPassword, newPassword);
    this.#tray.update();
  }

  openSecurity(): Promise<void> {
    return this.locked ? this.show() : this.#small.show('desktopSecurity');
  }

  /** No window can show an Office document: its own program does, or else the file manager leads to it. */
  async openOutput(path: string, uiLanguage: string): Promise<void> {
    if (isOfficePath(path) && (await this.#openDocument(path))) return;
    if (!this.locked) this.#attach(this.parts.windows.openPreview(path, uiLanguage, new ReportImageScope()));
  }

  async #openDocument(path: string): Promise<boolean> {
    const { openFile, revealFile } = this.parts.system;
    try {
      await this.#work?.showOutput(path, (file) => openFile(file).catch(() => revealFile(file)));
      return this.#work !== undefined;
    } catch {
      return false; // the window says what can be done
    }
  }

  /** Whether the user would see a question. */
  get canAsk(): boolean {
    return !this.locked && this.parts.system.mode === 'window';
  }

  /**
   * Whether the user allows in person what an agent asks for; undefined when nobody has answered. Whoever goes on in a window,
   * which then covers the question, is asked again.
   */
  async allows(question: Question, signal: AbortSignal): Promise<boolean | undefined> {
    const { system, settings, texts } = this.parts;
    const whileUnlocked = AbortSignal.any([signal, this.#locking.signal]);
    const dialog = dialogOf(question, settings().brandName, texts());
    for (;;) {
      await this.#untilPause(whileUnlocked);
      const untilPress = this.#untilPress.signal;
      const whileSeen = canBeCovered ? AbortSignal.any([whileUnlocked, untilPress]) : whileUnlocked;
      const answer = await system.dialogs.confirm(dialog, whileSeen);
      if (!this.canAsk) return undefined; // while it is locked, anybody can have clicked
      if (answer !== undefined || !untilPress.aborted) return answer;
    }
  }

  /**
   * A dialog takes the keys of whoever is writing just then, and one of them would answer it unseen. So it waits for a pause;
   * and from another program, a notice calls the user first.
   */
  async #untilPause(signal: AbortSignal): Promise<void> {
    for (let away = 0; !signal.aborted; ) {
      const isThere = this.parts.windows.content.some(({ focused }) => focused);
      if (!isThere) away += TICK_MS;
      if (!isThere && away === PAUSE_MS) this.notices.call(); // no window is only getting its focus back from a dialog
      const isPause = performance.now() - this.#activeAt >= PAUSE_MS;
      if (isPause && (isThere || away >= AWAY_MS)) return;
      await new Promise((resolve) => setTimeout(resolve, TICK_MS));
    }
  }

  /** The page of the main window can go where a notice leads. */
  ready(): void {
    this.#navigation.pageIsReady = true;
    this.#work?.expect();
    if (!this.locked) this.#navigation.deliver();
  }

  /** Ends the application, after a question if that would stop work. */
  quit(): Promise<void> {
    return this.#quit.make(this.#work?.isBusy() ?? false);
  }

  close(): void {
    this.#quit.granted = true;
    clearInterval(this.#timer);
    this.#tray.close();
    this.notices.close();
  }

  #openMain(): AppWindow {
    const window = this.parts.windows.openMain();
    this.#navigation.pageIsReady = false; // the page that was ready has gone with its window
    this.#attach(window);
    window.on('loading', () => {
      this.#navigation.pageIsReady = false;
    });
    window.opened.then(
      () => window.once('closed', () => inBackground(this.#onMainClosed())),
      () => {}, // told to those who wanted to see it
    );
    return window;
  }

  #attach(window: AppWindow): void {
    window.on('activity', this.#onPress).on('focused', this.#onActivity);
    window.on('shown', () => {
      if (this.locked) inBackground(Promise.all([conceal(window), this.show()]));
      else this.#onActivity();
    });
    window.on('hidden', () => {
      const { lock, settings } = this.parts;
      if (this.locked || !lock.passwordSet || !settings().desktop.lockOnHide) return;
      inBackground(this.lockNow(!this.#tray.available));
    });
  }

  /** The browser cannot refuse the click that closes a window, so the window comes back if it should have stayed. */
  async #onMainClosed(): Promise<void> {
    if (this.quitting) return;
    if (this.parts.settings().desktop.keepRunning) return this.hide();
    await this.quit();
    if (!this.quitting) await this.show();
  }

  async #look(): Promise<void> {
    const { windows, settings } = this.parts;
    if (this.locked) {
      await Promise.all(windows.content.filter(({ visible }) => visible).map(conceal));
      return;
    }
    const { autoHideMinutes } = settings().desktop;
    const isIdle = performance.now() - this.#activeAt >= autoHideMinutes * 60_000;
    if (autoHideMinutes > 0 && isIdle && windows.main?.visible) await this.hide();
  }

  readonly #onActivity = (): void => {
    if (!this.locked) this.#activeAt = performance.now();
  };

  readonly #onPress = (): void => {
    this.#untilPress.abort();
    this.#untilPress = new AbortController();
    this.#onActivity();
  };
}

/** What a locked window shows is hidden even where the window itself cannot be. */
async function conceal(window: AppWindow): Promise<void> {
  await window.conceal(true);
  await window.hide().catch(tellFailure);
}
