import {
  type AgentGroupSaveSchema,
  type AgentGroupSchema,
  AgentGroupsSchema,
  type AgentOrganizeSchema,
} from '../../../contracts/agents/organization.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { phrase, t } from '../../shared/language/translate.js';
import { Poller } from '../../shared/poller.js';
import { Store } from '../../shared/store.js';
import type { Workspace } from '../../shared/workspace.js';
import type { LibraryView } from './library-view.js';

/** So many agents can be changed together. */
export const MAX_SELECTED = 50;

type Agents = readonly AgentDirectoryRow[];

/**
 * What is being asked in a dialog. It holds everything as it was when the dialog opened: a change that somebody else has
 * made meanwhile is refused then, and not written over.
 */
export type Organizing =
  | { about: 'group'; revision: number; group?: AgentGroupSchema }
  | { about: 'group-deletion'; revision: number; group: AgentGroupSchema }
  | { about: 'agent'; agent: AgentDirectoryRow }
  | { about: 'move'; agents: Agents }
  | { about: 'archive'; agent: AgentDirectoryRow };

interface LibraryState {
  /** Undefined until they have been read. */
  groups: AgentGroupsSchema | undefined;
  /** Why the last read of the groups failed. */
  groupsError: string;
  /** The ids of agents, in the order in which they were chosen. */
  selected: readonly string[];
  dialog: Organizing | undefined;
  /** A change is being saved, or what came of it is being read. */
  busy: boolean;
  /** How the last change went, in English. */
  notice: string;
  error: string;
}

/** Keeps the agents of a workspace in order: one change at a time, each at the revision that the user has seen. */
export class Library extends Store<LibraryState> {
  readonly #reader: Poller<AgentGroupsSchema>;

  constructor(
    private readonly api: Bridge,
    private readonly directory: Workspace['directory'],
    /** Outlives the library, which begins anew whenever the user comes back to it. */
    readonly view: Store<LibraryView>,
  ) {
    super({
      groups: undefined,
      groupsError: '',
      selected: [],
      dialog: undefined,
      busy: false,
      notice: '',
      error: '',
    });
    this.#reader = new Poller(
      () => readGroups(api),
      (answer) => this.#onGroups(answer),
    );
  }

  /** Keeps the groups true until the function that it gives is called. */
  start(): () => void {
    const ends = [this.#reader.start(), this.api.onAgentStateChanged(() => void this.#reader.refresh())];
    return () => {
      for (const end of ends) end();
    };
  }

  async reloadGroups(): Promise<void> {
    await this.#reader.refresh();
    this.set({ error: '' });
  }

  #onGroups(answer: PromiseSettledResult<AgentGroupsSchema>): void {
    if (answer.status === 'rejected') {
      this.set({ groupsError: (answer.reason as Error).message });
      return;
    }
    const { groups } = answer.value;
    this.set({ groups: answer.value, groupsError: '' });
    const { view } = this.view.state;
    if (view.startsWith('group:') && !groups.some(({ id }) => view === `group:${id}`)) this.show({ view: 'ungrouped' });
  }

  /** Changes what is listed. What was selected may be out of sight then. */
  show(view: Partial<LibraryView>): void {
    this.view.set(view);
    if (!('sort' in view)) this.set({ selected: [] });
  }

  /** Not during a change, which may be about what is selected. */
  select(ids: readonly string[]): void {
    if (!this.state.busy) this.set({ selected: ids.slice(0, MAX_SELECTED) });
  }

  /** Of what is selected, only agents that are still listed count: the others could not even be taken back. */
  keepSelected(listed: readonly Pick<AgentDirectoryRow, 'id'>[]): void {
    const ids = new Set(listed.map(({ id }) => id));
    const { selected } = this.state;
    if (!selected.every((id) => ids.has(id))) this.set({ selected: selected.filter((id) => ids.has(id)) });
  }

  toggle(id: string): void {
    const { selected } = this.state;
    this.select(selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id]);
  }

  ask(dialog: Organizing): void {
    this.set({ dialog, error: '', notice: '' });
  }

  leave(): void {
    if (!this.state.busy) this.set({ dialog: undefined });
  }

  saveGroup(revision: number, change: AgentGroupSaveSchema['change'], notice: string = saved): Promise<void> {
    const members = change.action === 'delete' ? undefined : [];
    const request = { expectedRevision: revision, change };
    return this.#change(notice, members, () => ask(this.api, 'agents.groups.save', request));
  }

  /** Changes places with the next group, or with the one before it. */
  moveGroup(id: string, step: 1 | -1): Promise<void> {
    const { revision = 0, groups = [] } = this.state.groups ?? {};
    const others = groups.map((group) => group.id).filter((other) => other !== id);
    const groupIds = others.toSpliced(groups.findIndex((group) => group.id === id) + step, 0, id);
    return this.saveGroup(revision, { action: 'reorder', groupIds }, phrase('Group order saved.'));
  }

  favor(agents: Agents, favorite: boolean): Promise<void> {
    const notice = favorite ? phrase('Added to favorites.') : phrase('Removed from favorites.');
    return this.#organize(agents, { favorite }, notice);
  }

  move(agents: Agents, groupId: string | null): Promise<void> {
    return this.#organize(agents, { groupId }, saved);
  }

  describe(agent: AgentDirectoryRow, name: string, purpose: string): Promise<void> {
    const patch = { name, purpose };
    return this.#change(saved, [agent], () => ask(this.api, 'agents.update', { ...seen(agent), patch }));
  }

  archive(agent: AgentDirectoryRow): Promise<void> {
    const notice = agent.archived
      ? phrase('Agent restored. Schedules remain paused.')
      : phrase('Agent archived. Schedules are paused.');
    const archived = !agent.archived;
    return this.#change(notice, [agent], () => ask(this.api, 'agents.archive', { ...seen(agent), archived }));
  }

  #organize(agents: Agents, patch: AgentOrganizeSchema['patch'], notice: string): Promise<void> {
    return this.#change(notice, agents, () => ask(this.api, 'agents.organize', { agents: agents.map(seen), patch }));
  }

  /**
   * A refusal leaves the dialog open. The agents that are concerned, or else all, are read anew then too: the next attempt
   * needs their new revisions.
   */
  async #change(notice: string, agents: Agents | undefined, change: () => Promise<unknown>): Promise<void> {
    if (this.state.busy) return;
    this.set({ busy: true, error: '', notice: '' });
    try {
      await change();
      this.set({ dialog: undefined, selected: [], notice });
    } catch (error) {
      const message = (error as Error).message || t('Cannot save changes. Retry.');
      const advice = this.state.dialog && t('Close and reopen to use the latest state.');
      this.set({ error: advice ? `${message} ${advice}` : message });
    }
    const ids = agents?.map(({ id }) => id);
    await Promise.allSettled([this.#reader.refresh(), ids ? this.directory.renew(ids) : this.directory.refresh()]);
    this.set({ busy: false });
  }
}

const saved = phrase('Changes saved.');
const seen = ({ id, revision }: AgentDirectoryRow) => ({ agentId: id, expectedRevision: revision });

async function readGroups(api: Bridge): Promise<AgentGroupsSchema> {
  const groups = AgentGroupsSchema.safeParse(await ask(api, 'agents.groups.list', {}));
  if (!groups.success) throw new Error(t('Cannot read Agent groups. Reload and retry.'));
  return groups.data;
}
