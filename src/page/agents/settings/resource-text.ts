import type { ResourceEntrySchema } from '../../../contracts/agents/resources.js';
import type { Bridge } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import { Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import { readResource } from './read-details.js';

interface State extends Acting<'reading'> {
  text: string | undefined;
}

/** One file of an agent, read when somebody wants to see it. */
export class ResourceText extends Store<State> {
  constructor(
    private readonly api: Bridge,
    private readonly agentId: string,
    private readonly resource: ResourceEntrySchema,
  ) {
    super({ busy: undefined, error: '', text: undefined });
  }

  read(): Promise<void> {
    const lost = t('Could not read resource.');
    return act(
      this,
      'reading',
      async () => this.set({ text: await readResource(this.api, this.agentId, this.resource) }),
      lost,
    );
  }

  /** Reads the file once. After a failure it is up to the user. */
  async want(): Promise<void> {
    if (this.state.text === undefined && !this.state.error) await this.read();
  }
}
