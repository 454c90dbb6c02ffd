import type { NavigationTarget } from '../../../contracts/desktop/page-bridge.js';
import type { Bridge } from '../../shared/bridge.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { Store } from '../../shared/store.js';
import { workspaceOf } from '../../shared/workspace.js';
import type { DirectoryReader } from './directory-reader.js';
import type { Navigation } from './navigation.js';
import type { RootState } from './state.js';

const RETRY_MS = 250;

const texts = {
  elsewhere: phrase('This notification belongs to another workspace.'),
  gone: phrase('This Agent is no longer available.'),
} as const;

/** Follows clicks on notifications. Only the last one counts, and it never takes an open dialog away. */
export class DesktopNavigation {
  #pending: NavigationTarget | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #unsubscribe = () => {};

  constructor(
    private readonly api: Bridge,
    private readonly store: Store<RootState>,
    private readonly directory: DirectoryReader,
    private readonly navigation: Navigation,
    private readonly isDialogOpen: () => boolean,
  ) {}

  /** The host holds a target back until the page is ready for it. Again for each workspace. */
  subscribe(): void {
    this.close();
    this.#unsubscribe = this.api.onDesktopNavigate((target) => {
      this.#pending = target;
      void this.#follow(target);
    });
    void this.api.desktopReady();
  }

  close(): void {
    this.#unsubscribe();
    this.#pending = undefined;
    clearTimeout(this.#timer);
  }

  async #follow(target: NavigationTarget): Promise<void> {
    clearTimeout(this.#timer);
    if (this.isDialogOpen()) return this.#later(target);
    if ((target.workspace || null) !== workspaceOf(this.store.state.settings)) return this.#give(texts.elsewhere);

    const { agentId, outputPath, executionId } = target;
    const agent = await this.directory.find(agentId).catch(() => undefined);
    if (this.#pending !== target) return; // the newer one goes on
    if (agent && this.isDialogOpen()) return this.#later(target);
    if (!agent) return this.#give(texts.gone);

    this.#pending = undefined;
    this.store.set({ selected: agentId, tab: 'agents' });
    if (outputPath) this.navigation.open('preview', { path: outputPath });
    else this.navigation.open('analysis', { agentId, executionId: executionId || undefined });
  }

  #later(target: NavigationTarget): void {
    this.#timer = setTimeout(() => void this.#follow(target), RETRY_MS);
  }

  #give(up: string): void {
    this.#pending = undefined;
    this.store.set({ desktopMessage: t(up) });
  }
}
