import type { ScheduleControlSchema } from '../../../contracts/schedules/schedules.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import { Poller } from '../../shared/poller.js';
import { recall, remember } from '../../shared/remember.js';
import { kept, Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import {
  draftOf,
  finishedConfig,
  handOver,
  isTaskTooLong,
  newDraft,
  type ScheduleDraft,
  taskOf,
} from './schedule-draft.js';

type Schedules = Data<'schedules.list'>['schedules'];

interface DeskState extends Acting {
  /** Undefined until they have been read. */
  schedules: Schedules | undefined;
  /** Why the schedules could not be read last time. */
  unread: string;
  /** What is being edited. */
  draft: ScheduleDraft | undefined;
  /** The id of the schedule whose runs are shown. */
  history: string | undefined;
  /** Rises whenever there may be other runs. */
  round: number;
}

const EVERY_MS = 3_000;
const lost = phrase('Could not load schedules. Please retry.');
const taskTooLong = phrase(
  'The saved task exceeds 500 characters. Write a concise task for this schedule; the original task has not been changed.',
);
const unreadAfterSave = phrase('Saved successfully, but the list could not refresh. Use Refresh; do not submit again.');

const controlled = {
  pause: phrase('Future runs paused. An active run continues.'),
  resume: phrase('Schedule resumed at its original cadence.'),
  stop: phrase('Current run stopped. Future scheduling is unchanged.'),
} as const satisfies Partial<Record<ScheduleControlSchema['action'], string>>;
export type Control = keyof typeof controlled;

/** The schedules of the workspace while somebody works on them. Notices are kept in English. */
export class ScheduleDesk extends Store<DeskState> {
  readonly #list: Poller<Data<'schedules.list'>>;

  constructor(
    private readonly api: Bridge,
    /** Under which the page remembers what was being written. */
    private readonly key: string,
  ) {
    super({
      schedules: undefined,
      unread: '',
      draft: recall<ScheduleDraft>(key),
      history: undefined,
      round: 0,
      busy: undefined,
      error: '',
    });
    const read = () => ask(api, 'schedules.list', {});
    this.#list = new Poller(
      read,
      (answer) => this.#onList(answer),
      () => EVERY_MS,
    );
  }

  /** Keeps the list true until the function that it gives is called. */
  start(): () => void {
    return this.#list.start();
  }

  #onList(answer: PromiseSettledResult<Data<'schedules.list'>>): void {
    if (answer.status === 'rejected') {
      const reason = (answer.reason as Error).message || t(lost);
      this.set({ unread: `${t('Live updates unavailable: ')}${reason}` });
      return;
    }
    this.set({ unread: '', schedules: kept(this.state.schedules, answer.value.schedules) });
  }

  refresh(): Promise<void> {
    return this.#act('refreshing', async () => {
      this.set({ round: this.state.round + 1 });
      await this.#list.refresh();
    });
  }

  begin(agent: AgentDirectoryRow | undefined): void {
    if (!agent || this.state.busy) return;
    this.set({ draft: newDraft(agent), error: '', notice: isTaskTooLong(agent) ? taskTooLong : undefined });
  }

  /** From now on the draft outlasts the window, until it is saved or given up. */
  change(draft: ScheduleDraft): void {
    this.set({ draft });
    remember(this.key, draft);
  }

  handOver(before: AgentDirectoryRow | undefined, next: AgentDirectoryRow | undefined): void {
    const { draft, busy } = this.state;
    if (!draft || !next || busy) return;
    const changed = handOver(draft, before, next);
    this.change(changed);
    this.set({ error: '', notice: isTaskTooLong(next) && !taskOf(changed) ? taskTooLong : undefined });
  }

  giveUp(): void {
    this.set({ draft: undefined });
    remember(this.key, undefined);
  }

  edit(scheduleId: string): Promise<void> {
    return this.#act('opening', async () => {
      const { schedule } = await ask(this.api, 'schedules.inspect', { scheduleId, includeRuns: false });
      this.set({ draft: draftOf(schedule) });
    });
  }

  /** After a failure the draft stays. Saved once more, it is the same schedule to the host. */
  save(): Promise<void> {
    const { draft } = this.state;
    return this.#act('saving', async () => {
      if (!draft) return;
      const config = finishedConfig(draft, Date.now());
      const { id, ...settings } = config;
      const { revision } = draft;
      if (revision === undefined) await ask(this.api, 'schedules.create', config);
      else await ask(this.api, 'schedules.update', { ...settings, scheduleId: id, expectedRevision: revision });
      this.giveUp();
      return this.#saved(revision === undefined ? phrase('Schedule created.') : phrase('Schedule updated.'));
    });
  }

  control(scheduleId: string, action: Control): Promise<void> {
    return this.#act(action, async () => {
      await ask(this.api, 'schedules.control', { scheduleId, action });
      return this.#saved(controlled[action]);
    });
  }

  /** Rejects with the reason. */
  async remove(scheduleId: string): Promise<void> {
    await ask(this.api, 'schedules.delete', { scheduleId, confirm: true });
    const { schedules, draft, history } = this.state;
    if (draft?.config.id === scheduleId) this.giveUp();
    this.set({
      schedules: schedules?.filter(({ id }) => id !== scheduleId),
      ...(history === scheduleId && { history: undefined }),
      error: '',
      notice: this.#saved(phrase('Schedule deleted. Agent and saved output kept.')),
    });
  }

  #act(name: string, work: () => Promise<string | undefined>): Promise<void> {
    return act(this, name, work, t(lost));
  }

  /** Nobody has to wait for the list once the change is saved. */
  #saved(notice: string): string {
    this.set({ round: this.state.round + 1 });
    void this.#list.refresh().then((isRead) => {
      if (!isRead) this.set({ unread: t(unreadAfterSave) });
    });
    return notice;
  }
}
