import { fileURLToPath } from 'node:url';
import type { AgentStateEvent } from '../contracts/agents/agent-state-event.js';
import { APPLICATION_NAME } from '../contracts/application.js';
import { pageBridge } from '../contracts/desktop/page-bridge.js';
import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import type { SettingsSchema } from '../contracts/settings/settings.js';
import { uiLocaleOf } from '../contracts/settings/ui-locale.js';
import { programFile } from '../kernel/program-file.js';
import type { Desktop, PageHost } from '../platform/desktop.js';
import { type DesktopOptions, openDesktop } from '../platform/open-desktop.js';
import { BrowserGone } from '../platform/protocol.js';
import type { DesktopLock } from './application-lock.js';
import { DesktopService } from './desktop-service.js';
import { inBackground } from './in-background.js';
import { type OutputDesktop, outputDesktop } from './output-desktop.js';
import { hostTexts } from './texts.js';
import { ApplicationWindows } from './windows/application-windows.js';
import { outsideImages } from './windows/outside-images.js';
import type { PageDoor, PageDoorParts } from './windows/page-door.js';
import { PathDialogs } from './windows/path-dialogs.js';

export { DesktopLock } from './application-lock.js';
export type { DesktopService } from './desktop-service.js';
export { isReadable, type Question, visibleOf } from './question.js';

export interface ShellParts {
  readonly settings: () => SettingsSchema;
  readonly lock: DesktopLock;
  readonly invoke: PageDoorParts['invoke'];
  readonly version: string;
  /** Ends the application. */
  readonly quit: () => void;
  readonly openDesktop?: ((options: DesktopOptions) => Desktop) | undefined;
}

/** What the services tell the user. */
export interface Face {
  /** Undefined when the host runs without windows. */
  readonly service: DesktopService | undefined;
  readonly outputs: OutputDesktop | undefined;
  executionEvent(event: ExecutionEvent): void;
  agentStateChanged(event: AgentStateEvent): void;
}

/** All that the user sees of the application. */
export class Shell implements Face {
  #folders: string;

  private constructor(
    readonly system: Desktop,
    private readonly windows: ApplicationWindows,
    readonly outputs: OutputDesktop,
    /** Undefined when the host runs without windows. */
    readonly service: DesktopService | undefined,
    /** Resolves when pages are answered. */
    readonly answering: Promise<unknown>,
    settings: SettingsSchema,
  ) {
    this.#folders = foldersOf(settings);
  }

  /** Resolves before the first window is there: the host can be used from elsewhere meanwhile. */
  static open(directory: string, { settings, lock, invoke, version, quit, ...parts }: ShellParts): Shell {
    let door: PageDoor | undefined;
    const host: PageHost = {
      onCall: async (...call) => (door ?? (await answering)).onCall(...call),
      onOpen: (...request) => door?.onOpen(...request),
    };
    const system = (parts.openDesktop ?? openDesktop)({
      name: APPLICATION_NAME,
      directory,
      page: fileURLToPath(programFile('../page', import.meta.url)),
      bridge: pageBridge,
      host,
      outside: outsideImages(version),
      say: console.error,
    });
    const texts = () => hostTexts[uiLocaleOf(settings().uiLanguage, system.locale)];
    const paths = new PathDialogs(system.dialogs, texts);
    const windows = new ApplicationWindows({ windows: system.windows, settings, texts });
    const service = new DesktopService({ lock, system, windows, settings, texts, quit });
    const outputs = outputDesktop(system, paths);
    const isOff = system.mode === 'off';
    const shown = isOff ? Promise.resolve() : service.show();
    inBackground(shown);
    if (system.mode === 'window') inBackground(shown.catch((error) => explain(error, system.dialogs)));
    const tried = shown.catch(() => {}); // told by the line above
    if (!isOff) inBackground(tried.then(() => service.start())); // tray and notices can wait for the window
    // A page asks once it is loaded. Who answers it knows many schemas, for which the browser need not wait.
    const begun = Promise.race([system.windows.begun, tried]);
    const loaded = begun.then(() => import('./windows/page-door.js'));
    const answering = loaded.then(({ PageDoor }) => {
      door = new PageDoor({ desktop: service, windows, system, paths, invoke });
      return door;
    });
    return new Shell(system, windows, outputs, isOff ? undefined : service, answering, settings());
  }

  settingsChanged(settings: SettingsSchema): void {
    const folders = foldersOf(settings);
    if (folders !== this.#folders) this.windows.closePreviews();
    this.#folders = folders;
    this.service?.settingsChanged();
    this.windows.publish('onSettingsChanged', settings);
  }

  executionEvent(event: ExecutionEvent): void {
    this.service?.notices.hear(event);
    this.windows.publish('onExecutionEvent', event);
  }

  agentStateChanged(event: AgentStateEvent): void {
    this.windows.publish('onAgentStateChanged', event);
  }

  async close(): Promise<void> {
    this.service?.close();
    await this.system.close();
  }
}

/** Who has started the application without a terminal would wait for its window in vain. */
async function explain(error: Error, dialogs: Desktop['dialogs']): Promise<void> {
  const isClosed = error instanceof BrowserGone; // by the user
  if (!isClosed) await dialogs.tell(APPLICATION_NAME, error.message);
}

const foldersOf = ({ workspaceDirectory, outputDirectory }: SettingsSchema): string =>
  JSON.stringify([workspaceDirectory, outputDirectory]);
