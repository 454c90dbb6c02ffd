import type { Bridge } from '../../shared/bridge.js';
import { Poller } from '../../shared/poller.js';
import type { ConnectionAssistant } from '../../shared/screen-navigation.js';
import { kept, Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import { type JourneyFacts, readJourney } from './journey-facts.js';
import { sendCreationMessage } from './send-creation-message.js';

interface State extends Acting<'working'> {
  facts: JourneyFacts | undefined;
  /** Why the facts could not be read the last time. */
  unread: string;
  /** A message to the assistant is under way, which takes as long as its turn. */
  sending: boolean;
}

const pauseMs = () => 3_000;

/** The setup of one connection, as far as it has come, and what the user does for it. */
export class Journey extends Store<State> {
  readonly #poller: Poller<JourneyFacts>;
  assistant: ConnectionAssistant | undefined;

  constructor(
    readonly api: Bridge,
    id: string,
  ) {
    super({ busy: undefined, error: '', facts: undefined, unread: '', sending: false });
    this.#poller = new Poller(
      (signal) => readJourney(api, id, signal),
      (answer) => this.#take(answer),
      pauseMs,
    );
  }

  readonly start = () => this.#poller.start();
  readonly refresh = () => this.#poller.refresh();

  #take(answer: PromiseSettledResult<JourneyFacts>): void {
    if (answer.status === 'rejected') {
      this.set({ unread: (answer.reason as Error).message || 'Could not refresh setup.' });
      return;
    }
    this.set({ unread: '', facts: kept(this.state.facts, answer.value) });
  }

  /** One action at a time. How things stand is read again before the next one, also after a failure. */
  readonly act = (work: () => Promise<string | undefined> | Promise<void>) =>
    act(
      this,
      'working',
      async () => {
        try {
          return (await work()) ?? undefined;
        } finally {
          await this.refresh();
        }
      },
      'Could not continue setup. Your progress is saved.',
    );

  /**
   * Has the assistant work on this setup, with the accounts that it may use. Resolves when its turn is over; of two messages
   * at once, only the first is sent.
   */
  readonly send = async (message: string, connectionIds?: readonly string[]): Promise<void> => {
    const { facts, sending } = this.state;
    if (!facts || sending) return;
    this.set({ sending: true, error: '' });
    const { account, approved, trialEnabled } = facts;
    const usable = account && approved && trialEnabled ? [account.id] : [];
    try {
      await sendCreationMessage(this.assistant, facts.view.creation, message, connectionIds ?? usable);
      await this.refresh();
    } catch (failure) {
      this.set({ error: (failure as Error).message || 'Could not start the assistant.' });
      throw failure;
    } finally {
      this.set({ sending: false });
    }
  };
}
