import { ask, type Bridge, otherwise } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import type { Input } from '../../shared/operations.js';
import { Poller } from '../../shared/poller.js';
import { kept, Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import type { Guide } from './guide-state.js';
import { guideOf, type Run, readGuide, readTrials } from './read-guides.js';

type Decision = Omit<Input<'connections.setup.update'>, 'id' | 'expectedRevision'>;

interface State extends Acting {
  /** Undefined until it has been read. */
  guide: Guide | undefined;
  /** Why the guide could not be read last time. */
  unread: string;
  /** Runs that can show what the account is good for, and the one that the user looks at. */
  trials: readonly Run[];
  trial: string;
  preview: string;
}

/** One guide while the user follows it. */
export class OpenGuide extends Store<State> {
  readonly #poller: Poller<Guide>;

  constructor(
    private readonly api: Bridge,
    id: string,
  ) {
    super({ guide: undefined, unread: '', trials: [], trial: '', preview: '', busy: undefined, error: '' });
    this.#poller = new Poller(
      () => readGuide(api, id).catch(otherwise(t('Guide unavailable'))),
      (answer) => this.#take(answer),
      () => 3_000,
    );
  }

  /** Keeps the guide true until the function that it gives is called. */
  readonly start = () => this.#poller.start();

  #take(answer: PromiseSettledResult<Guide>): void {
    if (answer.status === 'rejected') this.set({ unread: (answer.reason as Error).message });
    else this.set({ unread: '', guide: kept(this.state.guide, answer.value) });
  }

  /** Anything that the user does here, one thing at a time. What it gives is told to the user. */
  readonly act = (work: Parameters<typeof act>[2]): Promise<void> =>
    act(this, 'working', work, t('Could not update the guide.'));

  readonly decide = (decision: Decision): Promise<void> =>
    this.act(async () => {
      const { guide } = this.state;
      if (!guide) return;
      const { id, revision } = guide.view.setup;
      const view = await ask(this.api, 'connections.setup.update', { id, expectedRevision: revision, ...decision });
      this.#poller.replace(await guideOf(this.api, view));
    });

  readonly findTrials = (): Promise<void> =>
    this.act(async () => {
      const { guide } = this.state;
      if (!guide) return undefined;
      const trials = await readTrials(this.api, guide.view.setup);
      this.set({ trials, trial: '', preview: '' });
      if (trials.length > 0) return undefined;
      return t('No completed trials are available yet. Run the task here, then review its result.');
    });

  readonly choose = (trial: string): void => this.set({ trial, preview: '' });

  /** A result counts only once the user has seen it. */
  readonly review = (): Promise<void> =>
    this.act(async () => {
      const { trial } = this.state;
      const { outputPreview } = await ask(this.api, 'execution.status', { executionId: trial });
      const lost = t('No answer preview. Open the assistant’s Output to review its files.');
      if (trial === this.state.trial) this.set({ preview: outputPreview || lost });
    });

  readonly confirm = (): Promise<void> => this.decide({ action: 'confirm-result', executionId: this.state.trial });
}
