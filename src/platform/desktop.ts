import type { EventEmitter } from 'node:events';

/**
 * What the application needs of the computer's desktop. A desktop may lack any part of it: then the part is undefined, or
 * its method gives undefined, and the application goes on without.
 */
export interface Desktop {
  /** `headless`: the same windows, shown to nobody. `off`: none at all. */
  readonly mode: DesktopMode;
  readonly windows: Windows;
  readonly dialogs: Dialogs;
  readonly secrets: SecretStorage;
  /** Tells from now on what happens to the computer. */
  followPower(): Power;
  openNotices(): Promise<Notices | undefined>;
  openTray(options: TrayOptions): Promise<Tray | undefined>;
  /** Opens a file with the application that the user has for it. */
  openFile(path: string): Promise<void>;
  /** `openFile` for a text, with the system's own editor where the user has no application for it. */
  editText(path: string): Promise<void>;
  /** Opens an address of the web, and only of the web, in the user's browser. */
  openWebPage(address: string): Promise<void>;
  /** Shows a file in the file manager, selected where the system can do that. */
  revealFile(path: string): Promise<void>;
  /** Prints an HTML page in UTF-8 on A4, and takes it away. Its scripts do not run, and it loads nothing from elsewhere. */
  printPdf(page: Uint8Array): Promise<Uint8Array>;
  /** The folder in which the user's downloads arrive. */
  downloads(): Promise<string>;
  /** The language of the user, such as "en-GB". */
  readonly locale: string;
  /** Closes all windows. */
  close(): Promise<void>;
}

export type DesktopMode = 'window' | 'headless' | 'off';

export interface Windows {
  /** The address of the page, up to its "#". */
  readonly page: string;
  readonly all: readonly AppWindow[];
  /** The window is there at once; what is asked of it waits until it has opened. */
  open(options: WindowOptions): AppWindow;
  /** Resolves once the first browser has been started, which goes on beside this process, or could not be. */
  readonly begun: Promise<void>;
}

export interface WindowOptions {
  /** Windows of one name open where the last of them stood. Letters, digits and "-". */
  name: string;
  width: number;
  height: number;
  /** If absent, the page gives the title. */
  title?: string;
  /** What follows the address of the page, with its "#". */
  hash?: string;
  /** With what the page begins: it is asked while the scripts of the page are still on their way. */
  firstCalls?: readonly FirstCall[];
  /** What the window shows at first, before the page has drawn itself. */
  firstLook?: FirstLook;
}

/** A window that shows the page. What is asked of one that has closed meanwhile does nothing. */
export interface AppWindow extends Pick<EventEmitter<WindowEvents>, 'on' | 'once' | 'off'> {
  readonly options: WindowOptions;
  /** Resolves when the page loads; rejects when the window cannot be opened. */
  readonly opened: Promise<void>;
  readonly closed: boolean;
  /** Open and not minimised. */
  readonly visible: boolean;
  readonly focused: boolean;
  /** Where it stands, or stood when it was last seen. Undefined until its page has told. */
  readonly place: Place | undefined;
  /** Brings the window to the front and gives it the focus, restored when it was minimised. */
  show(): Promise<void>;
  /** Minimises the window: a browser cannot hide one. */
  hide(): Promise<void>;
  move(place: Partial<Place>): Promise<void>;
  /** Hides what the window shows, from now on and over every reload, or shows it again. */
  conceal(hidden: boolean): Promise<void>;
  /** Calls the page's listeners for this event of the bridge. */
  send(event: string, payload: unknown): Promise<void>;
  close(): Promise<void>;
}

export interface WindowEvents {
  /** The page starts anew: what it had in memory is gone, its listeners too. */
  loading: [];
  /** A key, a mouse button or the wheel, at most twice a second. */
  activity: [];
  shown: [];
  /** Minimised, by the user or by `hide`. */
  hidden: [];
  focused: [];
  /** Once, whoever closed it; also when it could not be opened. */
  closed: [];
}

/** In pixels of the screen. */
export interface Place {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The one object through which a page reaches the application. */
export interface Bridge {
  /** The name of the object in the page's global scope. */
  name: string;
  /** The functions that ask the application and give a promise. */
  requests: readonly string[];
  /** The functions that take a listener and give a function that removes it. */
  events: readonly string[];
}

/** A part of what the page drew the last time, and where it draws. Both are selectors. */
export interface FirstLook {
  container: string;
  part: string;
}

/** A request of the bridge, and its arguments as the page will give them. */
export type FirstCall = readonly [member: string, ...args: unknown[]];

/** Who answers the pages. */
export interface PageHost {
  /** What it gives, or the message with which it fails, goes back to the page. */
  onCall(window: AppWindow, call: PageCall): Promise<unknown>;
  /** A link or a script asks for a window. Nothing opens but what the application opens. */
  onOpen(window: AppWindow, address: string): void;
}

export interface PageCall {
  /** One of the bridge's requests. */
  member: string;
  args: readonly unknown[];
  /** False when a frame asks that the page embeds. */
  topFrame: boolean;
}

/** Which images may come from outside: gives the headers to send in addition, or nothing to refuse the address. */
export type OutsideRule = (address: URL) => Readonly<Record<string, string>> | undefined;

/**
 * The system's own dialogs. Each method gives undefined when nobody would see one. Whoever wants to choose a path learns of
 * all else that keeps the dialog away: a `CodedError`, with the code "no-dialog-program" when the user has to install one.
 */
export interface Dialogs {
  /** The chosen paths; none when the user cancels. */
  pick(options: PickOptions): Promise<string[] | undefined>;
  /** The chosen path, whose replacement the user has agreed to if it exists; null when they cancel. */
  save(options: SaveOptions): Promise<string | null | undefined>;
  /** Whether the user accepts. The signal takes the question back. */
  confirm(question: Question, signal?: AbortSignal): Promise<boolean | undefined>;
  /** An error that the user has to confirm. Where no dialog can be shown it is said in a line. */
  tell(title: string, text: string): Promise<void>;
}

export interface PickOptions {
  kind: 'file' | 'folder';
  many: boolean;
  title?: string;
  filter?: FileFilter;
}

export interface SaveOptions {
  /** The name, or the whole path, that the dialog proposes. */
  path: string;
  title?: string;
  filter?: FileFilter;
}

export interface FileFilter {
  name: string;
  /** Without a dot. */
  extension: string;
}

/** The button `cancel` is the default, and also the answer to Escape and to closing the dialog. */
export interface Question {
  title: string;
  message: string;
  detail: string;
  accept: string;
  cancel: string;
}

export interface Tray {
  update(content: TrayContent): void;
  close(): void;
}

export interface TrayContent {
  tooltip: string;
  menu: readonly (TrayEntry | 'separator')[];
}

export interface TrayEntry {
  label: string;
  enabled: boolean;
  onClick(): void;
}

export interface TrayOptions extends TrayContent {
  /** A PNG file; an ICO file on Windows. */
  icon: string;
  /** A click on the icon itself. Some desktops open the menu instead. */
  onActivate(): void;
}

export interface Notices {
  /** Shows a notice, with the sound of the system. The function that it gives takes the notice back. */
  show(notice: Notice, listener: NoticeListener): () => void;
}

export interface Notice {
  title: string;
  body: string;
}

/** What becomes of a notice. Not every system tells that it is shown. */
export interface NoticeListener {
  onShown(): void;
  onClicked(): void;
  onClosed(): void;
  onFailed(): void;
}

export type Power = Pick<EventEmitter<PowerEvents>, 'on' | 'once' | 'off'>;

export interface PowerEvents {
  /** The computer has woken from sleep. */
  resume: [];
  /** The screen has been locked, by the user or by the system. */
  lock: [];
}

/** Encrypts texts so that only this user can read them again, on this computer. Fails with a `SecretError`. */
export interface SecretStorage {
  /** False without a system keychain, or when it stays locked. Nothing is ever kept in the clear instead. */
  available(): Promise<boolean>;
  encrypt(text: string): Promise<Buffer>;
  decrypt(bytes: Uint8Array): Promise<string>;
}
