import type { Bridge } from '../bridge.js';
import type { Faults } from '../kit/faults.js';
import { phrase, t } from '../language/translate.js';
import { Store } from '../store.js';
import { type Acting, act } from '../use-act.js';
import { faultsIn } from './field-fault.js';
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
  /** What was wrong with which field when it was last refused. */
  faults: Faults;
}

/** What is pending in one settings dialog, and how its saving goes. */
export class SettingsSave {
  /** By the element that announced the change. */
  readonly drafts = new Map<string, DraftEntry>();
  readonly store = new Store<SaveState>({ busy: undefined, saved: false, error: '', faults: {} });

  constructor(private readonly api: Bridge) {}

  /** When only what follows the writing has failed, only that is tried again. */
  run(onDone: () => void, afterSave?: () => Promise<void>): Promise<void> {
    const { store } = this;
    return act(store, 'saving', async () => {
      store.set({ faults: {} });
      if (!store.state.saved) await this.#write();
      store.set({ saved: true });
      try {
        await afterSave?.();
        onDone();
      } catch (failure) {
        throw new Error(`${t(savedOnly)} ${(failure as Error).message}`);
      }
    });
  }

  async #write(): Promise<void> {
    try {
      await saveChanges(this.api, this.#changes());
    } catch (failure) {
      this.store.set({ faults: faultsIn(failure) });
      throw failure;
    }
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
