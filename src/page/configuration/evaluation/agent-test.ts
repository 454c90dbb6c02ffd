import type { AgentSummarySchema } from '../../../contracts/agents/agent-list.js';
import type { CaseId } from '../../../contracts/improvement/evaluation.js';
import type {
  EvaluationPlannedSchema,
  EvaluationSummary,
  MatrixRow,
} from '../../../contracts/improvement/evaluations.js';
import type { ModelTierSchema } from '../../../contracts/models/provider.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Poller } from '../../shared/poller.js';
import { pagesOf, readPages } from '../../shared/read-pages.js';
import { Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';

export interface Choices {
  readonly agentId: string;
  readonly tier: ModelTierSchema;
  readonly caseId: CaseId;
}

interface AgentTestState extends Acting, Choices {
  /** All of the workspace, once the user wants a test. */
  readonly agents: readonly AgentSummarySchema[] | undefined;
  readonly plan: EvaluationPlannedSchema | undefined;
  readonly run: EvaluationSummary | undefined;
  readonly rows: readonly MatrixRow[];
}

const EVERY_MS = 1_500;
const nothing = { plan: undefined, run: undefined, rows: [] };

/** One agent and one task: nothing runs before the user has seen what it takes, and a test is never begun twice. */
export class AgentTest extends Store<AgentTestState> {
  /** Of the start that has had no answer yet. */
  #key: string | undefined;
  /** Counts the choices: an answer to an earlier one shows nothing. */
  #turn = 0;

  constructor(private readonly api: Bridge) {
    super({
      busy: undefined,
      error: '',
      agents: undefined,
      agentId: 'dar-idovad',
      tier: 'medium',
      caseId: 'state-change',
      ...nothing,
    });
  }

  open(tier: ModelTierSchema = 'medium'): Promise<void> {
    return this.#act('opening', async () => {
      const agents: AgentSummarySchema[] = [];
      for await (const page of pagesOf(this.api, 'agents.list', { offset: 0 })) agents.push(...page.agents);
      this.set({ agents, tier });
    });
  }

  skip(): void {
    this.#reset({ agents: undefined, error: '' });
  }

  /** Another agent gets the task that fits it. */
  choose(choice: Partial<Choices>): void {
    this.#reset({ ...(choice.agentId && { caseId: caseFor(choice.agentId) }), ...choice });
  }

  #reset(changes: Partial<AgentTestState>): void {
    this.#turn++;
    this.#key = undefined;
    this.set({ ...nothing, ...changes });
  }

  preview(): Promise<void> {
    return this.#act('planning', async (show) => {
      show({ plan: await ask(this.api, 'evaluations.plan', this.#request()) });
      this.#key = undefined;
    });
  }

  /** Begins the test that was previewed. Asked again before any answer has come, it is the same test. */
  start(): Promise<void> {
    return this.#act('starting', async (show) => {
      const { plan } = this.state;
      if (!plan) return;
      this.#key ??= crypto.randomUUID();
      const approved = { expectedFingerprint: plan.fingerprint, providerUsageApproved: true } as const;
      const started = await ask(this.api, 'evaluations.start', { ...this.#request(), ...approved }, this.#key);
      this.#key = undefined;
      show({ run: started, rows: [] });
    });
  }

  showLatest(): Promise<void> {
    return this.#act('reading', async (show) => {
      const { reports } = await ask(this.api, 'evaluations.history', { agentId: this.state.agentId });
      const [latest] = reports;
      if (!latest) throw new Error('No retained tests for this Agent.');
      show(await this.#read(latest.id));
    });
  }

  cancel(id: string): Promise<void> {
    return this.#act('cancelling', async (show) => {
      await ask(this.api, 'evaluations.cancel', { id });
      show(await this.#read(id));
    });
  }

  /** Shows how the test goes until the function that it gives is called. No button has to wait for that. */
  watch(id: string): () => void {
    const poller = new Poller(
      () => this.#read(id),
      (answer) => this.set(answer.status === 'fulfilled' ? answer.value : { error: `${answer.reason}` }),
      () => EVERY_MS,
    );
    return poller.start();
  }

  /** What the user sees of a test. There are no rows before its end. */
  async #read(id: string): Promise<Pick<AgentTestState, 'run' | 'rows'>> {
    const run = await ask(this.api, 'evaluations.status', { id });
    return { run, rows: run.status === 'running' ? [] : await this.#readRows(id) };
  }

  async #readRows(id: string): Promise<MatrixRow[]> {
    return JSON.parse(await readPages(this.api, 'evaluations.result', { id, offset: 0 })).matrix;
  }

  #request() {
    const { agents, agentId, caseId, tier } = this.state;
    const { revision: expectedRevision = 0 } = agents?.find(({ id }) => id === agentId) ?? {};
    return { agentId, expectedRevision, caseIds: [caseId], tiers: [tier], repetitions: 1 };
  }

  #act(name: string, work: (show: (seen: Partial<AgentTestState>) => void) => Promise<void>): Promise<void> {
    const turn = this.#turn;
    const show = (seen: Partial<AgentTestState>) => {
      if (turn === this.#turn) this.set(seen);
    };
    return act(this, name, () => work(show), 'Evaluation unavailable');
  }
}

function caseFor(agentId: string): CaseId {
  if (agentId === 'dar-idovad') return 'state-change';
  return agentId === 'create-agent' ? 'agent-creation' : 'file-summary';
}
