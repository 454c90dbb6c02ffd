import { ask, type Bridge, otherwise } from '../../shared/bridge.js';
import type { Data } from '../../shared/operations.js';
import { Poller } from '../../shared/poller.js';
import { loadGlobalResourceCatalog } from '../../shared/resource-catalog.js';
import { Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import { parsePiPluginInput } from './pi-plugin-input.js';

type Page = Data<'pi.plugins.list'>;
export type Receipt = Page['items'][number];

interface DeskState extends Acting<'installing' | 'cancelling' | 'checking'> {
  /** What the user has pasted. */
  source: string;
  /** Undefined until one has been read. */
  page: Page | undefined;
  offset: number;
  /** What the user is asked about, and the names of the agents that have selected it. */
  removing: { receipt: Receipt; usedBy: readonly string[] } | undefined;
}

const EVERY_MS = 1_500;
const PAGE = 5;
const unconfirmed = 'The request could not be confirmed. Refresh status before retrying.';

/** The packages that agents share, while somebody looks at them. Failures are told in English. */
export class PluginDesk extends Store<DeskState> {
  readonly #list: Poller<{ offset: number; page: Page }>;

  constructor(private readonly api: Bridge) {
    super({ source: '', page: undefined, offset: 0, removing: undefined, busy: undefined, error: '' });
    this.#list = new Poller(
      async () => {
        const { offset } = this.state;
        const lost = otherwise('Plugin status unavailable. Retry to refresh.');
        return { offset, page: await ask(api, 'pi.plugins.list', { offset }).catch(lost) };
      },
      (answer) => {
        if (answer.status === 'rejected') this.set({ error: (answer.reason as Error).message });
        else if (answer.value.offset === this.state.offset) this.#show(answer.value.page);
      },
      () => EVERY_MS,
    );
  }

  /** Follows the installations until the function that it gives is called. */
  start(): () => void {
    return this.#list.start();
  }

  #show(page: Page): void {
    if (JSON.stringify(page) !== JSON.stringify(this.state.page)) this.set({ page });
  }

  async refresh(): Promise<void> {
    this.set({ error: '' });
    await this.#list.refresh();
  }

  /** Without an offset, to the page before. */
  async turn(offset = Math.max(0, this.state.offset - PAGE)): Promise<void> {
    this.set({ offset });
    await this.#list.refresh();
  }

  /** What has been pasted, or once more what has failed. */
  install(source?: string): Promise<void> {
    return act(this, 'installing', async () => {
      const request = { source: source ?? parsePiPluginInput(this.state.source) };
      await ask(this.api, 'pi.plugins.install', request, crypto.randomUUID()).catch(otherwise(unconfirmed));
      this.set({ source: '' });
      await this.turn(0);
    });
  }

  cancel({ id }: Receipt): Promise<void> {
    return act(this, 'cancelling', async () => {
      await ask(this.api, 'pi.plugins.cancel', { id }).catch(otherwise(unconfirmed));
      await this.#list.refresh();
    });
  }

  /** Removing begins with a question. */
  askToRemove(receipt: Receipt): Promise<void> {
    return act(this, 'checking', async () => {
      const { plugins, unavailable } = await loadGlobalResourceCatalog(this.api).catch(() => {
        throw new Error(unconfirmed);
      });
      if (unavailable?.plugins) throw new Error(unavailable.plugins);
      const usedBy = plugins.find(({ id }) => id === receipt.id)?.usedBy ?? [];
      this.set({ removing: { receipt, usedBy } });
    });
  }

  /** Rejects with the reason. */
  async remove({ id }: Receipt): Promise<void> {
    await ask(this.api, 'pi.plugins.remove', { id }).catch(otherwise(unconfirmed));
    await this.#list.refresh();
  }
}
