import type { SkillTestReceiptSchema } from '../../../contracts/skills/skills.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import { Poller } from '../../shared/poller.js';
import { loadGlobalResourceCatalog } from '../../shared/resource-catalog.js';
import { kept, Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import { type Credential, type LibrarySkill, latestOf, nameOf } from './library-skill.js';
import { readContent, type SkillContent } from './read-content.js';
import { draftOfUpdate, emptied, firstDraft, importRequest, type SkillDraft, usableDraft } from './skill-draft.js';
import { LAST_STEP, nextStep, type Workflow } from './workflow.js';

type Doing = 'creating' | 'preview' | 'testing' | 'reading' | 'removing';

interface DeskState extends Acting<Doing> {
  /** Undefined until they have been read. */
  skills: readonly LibrarySkill[] | undefined;
  /** Why the skills could not be read last time. */
  unread: string;
  credentials: readonly Credential[];
  draft: SkillDraft;
  /** The skill that gets a new version, as the user has seen it. */
  updating: LibrarySkill | undefined;
  /** How many updates the user has begun. */
  updates: number;
  /** What the form has made last. */
  created: Pick<LibrarySkill, 'id' | 'versions'> | undefined;
  workflow: Workflow | undefined;
  /** The id of the skill under test. */
  testing: string | undefined;
  testResult: SkillTestReceiptSchema | undefined;
  /** The id of the skill whose details are open. */
  selected: string | undefined;
  content: SkillContent | undefined;
}

/** What takes long enough for the user to go on to other things. The list and the form take no orders meanwhile. */
export const isAtWork = ({ busy }: Pick<DeskState, 'busy'>): boolean =>
  busy === 'creating' || busy === 'preview' || busy === 'testing';

const lost = phrase('Cannot connect to the desktop application. Please reopen the application.');

/** The skills that agents share, while somebody works on them. Notices are kept in English. */
export class SkillDesk extends Store<DeskState> {
  readonly #skills: Poller<readonly LibrarySkill[] | undefined>;
  readonly #credentials: Poller<Data<'skills.credentials.list'>>;
  /** How many changes of this desk the list shows. */
  #changes = 0;

  constructor(private readonly api: Bridge) {
    super({
      skills: undefined,
      unread: '',
      credentials: [],
      draft: firstDraft,
      updating: undefined,
      created: undefined,
      workflow: undefined,
      testing: undefined,
      testResult: undefined,
      selected: undefined,
      content: undefined,
      updates: 0,
      busy: undefined,
      error: '',
    });
    this.#skills = new Poller(
      async (signal) => {
        const changes = this.#changes;
        const { skills, unavailable } = await loadGlobalResourceCatalog(api, signal);
        if (unavailable?.skills) throw new Error(unavailable.skills);
        return changes === this.#changes ? skills : this.state.skills; // the next answer knows of the change
      },
      (answer) => {
        if (answer.status === 'fulfilled') this.set({ skills: kept(this.state.skills, answer.value), unread: '' });
        else this.set({ unread: (answer.reason as Error).message || t(lost) });
      },
    );
    this.#credentials = new Poller(
      () => ask(api, 'skills.credentials.list', {}),
      (answer) => {
        if (answer.status === 'rejected') return; // the last ones stay
        this.set({ credentials: kept(this.state.credentials, answer.value.items) });
      },
    );
  }

  /** Reads everything anew, and drops what comes after the end. */
  start(): () => void {
    const ends = [this.#skills.start(), this.#credentials.start()];
    return () => {
      for (const end of ends) end();
    };
  }

  async reload(): Promise<void> {
    await Promise.all([this.#skills.refresh(), this.#credentials.refresh()]);
  }

  /** Asked for by the user, who has seen what went wrong. An update then starts from what others have changed. */
  async refresh(): Promise<void> {
    this.set({ error: '' });
    await this.reload();
    const { skills, updating } = this.state;
    this.set({ updating: skills?.find(({ id }) => id === updating?.id) });
  }

  /** Skills lose a credential that is removed, but nobody has to wait for their list. */
  async reloadCredentials(): Promise<void> {
    void this.#skills.refresh();
    await this.#credentials.refresh();
  }

  change(part: Partial<SkillDraft>): void {
    this.set({ draft: { ...this.state.draft, ...part } });
  }

  /** What has been told of another skill is over. What is under way goes on. */
  select(id: string | undefined): void {
    const over = { workflow: undefined, testResult: undefined, notice: undefined, error: '' };
    this.set({ selected: id, ...(!this.state.busy && id && over) });
  }

  beginUpdate(skill: LibrarySkill): void {
    const { draft, updates } = this.state;
    this.set({ updating: skill, updates: updates + 1, draft: draftOfUpdate(draft, skill), selected: undefined });
  }

  advance(): void {
    const { workflow } = this.state;
    if (workflow) this.set({ workflow: nextStep(workflow) });
  }

  create(): Promise<void> {
    return this.#act('creating', async () => {
      const { updating, credentials } = this.state;
      const draft = usableDraft(this.state.draft, credentials);
      const request = importRequest(draft, updating);
      const workflow: Workflow = {
        mode: 'create',
        step: 1,
        state: 'running',
        target: request.name ?? draft.source.trim(),
      };
      this.set({ workflow });
      const created = await ask(this.api, 'skills.library.import', request);
      const notice = phrase('Skill created and saved. Select Testing to try it with the Low Profile model.');
      this.set({
        draft: emptied(draft),
        updating: undefined,
        created,
        busy: 'preview',
        notice,
        workflow: { ...workflow, step: LAST_STEP, state: 'passed', target: nameOf(created) },
      });
      this.#saved(created);
      await this.#read(created.id, latestOf(created)?.version);
      return notice;
    });
  }

  test(skill: Pick<LibrarySkill, 'id' | 'versions'>): Promise<void> {
    return this.#act('testing', async () => {
      const { id } = skill;
      const workflow: Workflow = { mode: 'test', step: 1, state: 'running', target: nameOf(skill) };
      this.set({ testing: id, workflow });
      const { skill: tested, test } = await ask(this.api, 'skills.library.test', { id });
      this.set({ testResult: test, workflow: { ...workflow, step: LAST_STEP, state: test.status } });
      this.#saved(tested);
    });
  }

  read(id: string, version: string | undefined, path?: string): Promise<void> {
    return this.#act('reading', () => this.#read(id, version, path));
  }

  remove(skill: LibrarySkill): Promise<void> {
    return this.#act('removing', async () => {
      await ask(this.api, 'skills.library.remove', { id: skill.id });
      const { skills, selected, content, created, updating } = this.state;
      const others = <Thing extends { id: string }>(thing: Thing | undefined) =>
        thing?.id === skill.id ? undefined : thing;
      this.set({
        skills: skills?.filter(others),
        selected: selected === skill.id ? undefined : selected,
        content: others(content),
        created: others(created),
        updating: others(updating),
      });
      this.#changed();
      return `Removed skill "${nameOf(skill)}". Bound credentials remain intact.`;
    });
  }

  /** The list shows a saved skill at once, whatever else has changed. */
  #saved(skill: Omit<LibrarySkill, 'usedBy'>): void {
    const { skills } = this.state;
    const known = skills?.find(({ id }) => id === skill.id);
    const entry = { usedBy: [], ...known, ...skill };
    this.set({ skills: known ? skills?.map((each) => (each === known ? entry : each)) : skills?.concat(entry) });
    this.#changed();
  }

  #changed(): void {
    this.#changes++;
    void this.reload();
  }

  async #read(id: string, version?: string, path?: string): Promise<void> {
    this.set({ content: await readContent(this.api, id, version, path) });
  }

  async #act(name: Doing, work: Parameters<typeof act>[2]): Promise<void> {
    if (this.state.busy) return;
    this.set({ testResult: undefined });
    await act(this, name, work, t(lost));
    const { error, workflow } = this.state;
    const hasFailed = error !== '' && workflow?.state === 'running';
    this.set({ testing: undefined, ...(hasFailed && { workflow: { ...workflow, state: 'failed' } }) });
  }
}
