import type { Bridge } from '../bridge.js';
import { phrase, t } from '../language/translate.js';
import { Store } from '../store.js';
import { type Acting, act } from '../use-act.js';
import { type SettingChange, saveChanges } from './save-changes.js';

export interface DraftEntry {
  key: string;
  /** When the value last changed. */
  order: number;
  request: () => SettingChange | undefined;
}

interface SaveState extends Acting<'saving'> {
  /** There is nothing left to edit. */
  saved: boolean;
}

/** What is pending in one settings dialog, and how its saving goes. */
export class SettingsSave {
  /** By the element that announced the change. */
  readonly drafts = new Map<string, DraftEntry>();
  readonly store = new Store<SaveState>({ busy: undefined, saved: false, error: '' });

  constructor(private readonly api: Bridge) {}

  /** When only what follows the writing has failed, only that is tried again. */
  run(onDone: () => void, afterSave?: () => Promise<void>): Promise<void> {
    const { api, store } = this;
    return act(store, 'saving', async () => {
      if (!store.state.saved) await saveChanges(api, this.#changes());
      store.set({ saved: true });
      try {
        await afterSave?.();
        onDone();
      } catch (failure) {
        throw new Error(`${t(savedOnly)} ${(failure as Error).message}`);
      }
    });
  }

  /** The oldest first: where two set the same field, the later one holds. */
  #changes(): SettingChange[] {
    return [...this.drafts.values()]
      .sort((a, b) => a.order - b.order)
      .map(({ request }) => request())
      .filter((change) => change !== undefined);
  }
}

const savedOnly = phrase('Settings saved. Retry Save to finish the remaining action, or Cancel to close.');
