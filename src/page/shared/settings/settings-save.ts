import type { Bridge } from '../bridge.js';
import { phrase, t } from '../language/translate.js';
import { Store } from '../store.js';
import { type SettingChange, saveChanges } from './save-changes.js';

export interface DraftEntry {
  key: string;
  /** When the value last changed. */
  order: number;
  request: () => SettingChange | undefined;
}

/** What is pending in one settings dialog, and how its saving goes. */
export class SettingsSave {
  /** By the element that announced the change. */
  readonly drafts = new Map<string, DraftEntry>();
  /** Once it is saved, there is nothing left to edit. */
  readonly store = new Store({ busy: false, saved: false, error: '' });

  constructor(private readonly api: Bridge) {}

  /** When only what follows the writing has failed, only that is tried again. */
  async run(onDone: () => void, afterSave?: () => Promise<void>): Promise<void> {
    const { api, store } = this;
    store.set({ busy: true, error: '' });
    try {
      if (!store.state.saved) await saveChanges(api, this.#changes());
      store.set({ saved: true });
      await afterSave?.();
      onDone();
    } catch (failure) {
      const message = (failure as Error).message || String(failure);
      store.set({ error: store.state.saved ? `${t(savedOnly)} ${message}` : message });
    }
    store.set({ busy: false });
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
