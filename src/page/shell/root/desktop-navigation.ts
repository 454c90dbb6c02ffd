import type { NavigationTarget } from '../../../contracts/desktop/page-bridge.js';
import { readAgentDirectory } from '../../shared/agent-directory.js';
import type { Bridge } from '../../shared/bridge.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { Store } from '../../shared/store.js';
import { type RootState, workspaceOf } from './state.js';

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

    const agents = await readAgentDirectory(this.api).catch(() => undefined);
    if (this.#pending !== target) return; // the newer one goes on
    if (agents && this.isDialogOpen()) return this.#later(target);
    const agent = agents?.find(({ id }) => id === target.agentId);
    if (!agent) return this.#give(texts.gone);

    this.#pending = undefined;
    const { outputPath, executionId } = target;
    this.store.set({
      selected: agent,
      tab: 'agents',
      ...(outputPath
        ? { preview: { path: outputPath } }
        : { analysis: { agentId: agent.id, name: agent.name, ...(executionId && { executionId }) } }),
    });
  }

  #later(target: NavigationTarget): void {
    this.#timer = setTimeout(() => void this.#follow(target), RETRY_MS);
  }

  #give(up: string): void {
    this.#pending = undefined;
    this.store.set({ desktopMessage: t(up) });
  }
}
