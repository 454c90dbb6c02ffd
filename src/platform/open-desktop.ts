import { setTimeout as wait } from 'node:timers/promises';
import { CodedError } from '../kernel/errors.js';
import { BrowserWindow } from './browser-window.js';
import { BrowserWindows } from './browser-windows.js';
import type {
  AppWindow,
  Bridge,
  Desktop,
  DesktopMode,
  OutsideRule,
  PageHost,
  WindowOptions,
  Windows,
} from './desktop.js';
import { browserProfile, debugPort, hasDisplay, wantedMode } from './desktop-mode.js';
import { SystemDialogs } from './dialogs/system-dialogs.js';
import { downloadsFolder } from './downloads.js';
import { openNotices } from './notices.js';
import { editText, openFile, openWebPage, revealFile } from './opener.js';
import { PageFiles } from './page-files.js';
import { PageRequests } from './page-requests.js';
import { printPdf } from './pdf.js';
import { SystemPower } from './power.js';
import { KeychainSecrets } from './secrets.js';
import { systemLocale } from './system-locale.js';
import { openTray } from './tray/open-tray.js';

export interface DesktopOptions {
  /** The display name of the application. */
  name: string;
  /** The data directory. The browser keeps its state, and so the page's own storage, in a folder of it. */
  directory: string;
  /** The folder of the built page. */
  page: string;
  bridge: Bridge;
  host: PageHost;
  outside: OutsideRule;
  /** For what the user of a terminal should know. */
  say(line: string): void;
}

/** An error that the user has to confirm, for when there is no desktop yet. Does nothing where none can be shown. */
export const showError = (title: string, text: string): Promise<void> =>
  new SystemDialogs(hasDisplay() && wantedMode() === 'window', () => {}).tell(title, text);

/** What speaks with the rest of the desktop loads much, while the first page waits for its files and answers. */
const standBack = () => wait(STAND_BACK_MS, undefined, { ref: false });
const STAND_BACK_MS = 500;

/** The desktop of this computer, as far as it has one. */
export function openDesktop(options: DesktopOptions): Desktop {
  const { name, say } = options;
  const display = hasDisplay();
  const mode = chosenMode(display, say);
  const windows = openWindows(mode, options);
  return {
    mode,
    windows,
    dialogs: new SystemDialogs(display && mode === 'window', say),
    secrets: new KeychainSecrets(name),
    get locale() {
      return systemLocale();
    },
    followPower: () => {
      const power = new SystemPower();
      void standBack()
        .then(() => power.follow())
        .catch(() => {}); // the bus has closed; there is nothing left to follow
      return power;
    },
    openNotices: () => standBack().then(() => openNotices(name)),
    openTray: (tray) => standBack().then(() => openTray(name.toLowerCase(), tray)),
    openFile,
    editText,
    openWebPage,
    revealFile,
    printPdf,
    downloads: downloadsFolder,
    close: () => windows.close(),
  };
}

function chosenMode(display: boolean, say: DesktopOptions['say']): DesktopMode {
  const chosen = wantedMode();
  if (chosen !== 'window' && chosen !== 'headless' && chosen !== 'off') {
    throw new CodedError('desktop-mode', `RURAVO_DESKTOP is ${chosen}; it can be window, headless or off.`);
  }
  if (chosen !== 'window' || display) return chosen;
  say('There is no display: the windows open in a browser that shows nothing.');
  return 'headless';
}

function openWindows(mode: DesktopMode, { name, directory, page, bridge, host, outside }: DesktopOptions) {
  if (mode === 'off') return new NoWindows(host);
  const origin = `https://${name.toLowerCase()}.invalid`;
  return new BrowserWindows({
    profile: browserProfile(directory),
    headless: mode === 'headless',
    debugPort: debugPort(),
    requests: new PageRequests(origin, new PageFiles(page), outside),
    bridge,
    host,
  });
}

/** For a host that runs without pages. A window asked for all the same is closed from the start. */
class NoWindows implements Windows {
  readonly page = '';
  readonly all = [];
  readonly begun = Promise.resolve();

  constructor(private readonly host: PageHost) {}

  open(options: WindowOptions): AppWindow {
    const off = new CodedError('desktop-off', 'This host runs without windows: RURAVO_DESKTOP is off.');
    return new BrowserWindow(options, this.host, () => Promise.reject(off));
  }

  async close(): Promise<void> {}
}
