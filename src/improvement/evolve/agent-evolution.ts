import type { AgentStore, Marks } from '../../agents/service.js';
import type { Call } from '../../contracts/call.js';
import type { ImprovementEvolvedSchema, ImprovementEvolveSchema } from '../../contracts/improvement/evolution.js';
import { Refusal } from '../../contracts/operation.js';
import { eitherSignal } from '../../kernel/deadline.js';
import { effectiveProfile, type Providers } from '../../models/service.js';
import type { SettingsStore } from '../../settings/service.js';
import type { ImprovableAgents } from '../improvable-agents.js';
import { type EvidenceServices, gatherEvidence } from './evidence.js';
import { type EvolveServices, evolve } from './evolve.js';
import { type HighProfileServices, runHighProfileAgentEvolve } from './high-profile-run.js';

export interface EvolutionServices extends EvidenceServices, HighProfileServices {
  readonly store: Pick<SettingsStore, 'get'>;
  readonly catalog: Pick<Providers['catalog'], 'destination' | 'has'>;
  readonly marks: Marks;
  readonly agents: Pick<AgentStore, 'get' | 'recordResourceSources'>;
  readonly improvements: ImprovableAgents;
}

type Asking = Pick<Call, 'agent' | 'signal'>;

/** Lets a model review agents by the runs that they have behind them, each agent once at a time. */
export class AgentEvolution {
  readonly #reviews = new Map<AbortController, Promise<unknown>>();
  #isClosed = false;

  constructor(private readonly services: EvolutionServices) {}

  async evolve(input: ImprovementEvolveSchema, { agent, signal }: Asking): Promise<ImprovementEvolvedSchema> {
    if (this.#isClosed) throw new Refusal('APP_UNAVAILABLE');
    const stopping = new AbortController();
    const review = this.services.marks.during('evolution', input.agentId, () =>
      this.#review(input, agent, eitherSignal(stopping.signal, signal)),
    );
    this.#reviews.set(stopping, review);
    try {
      return await review;
    } finally {
      this.#reviews.delete(stopping);
    }
  }

  isBusy(): boolean {
    return this.#reviews.size > 0;
  }

  /** Ends every review. What one is about to store is whole by then. */
  async close(): Promise<void> {
    this.#isClosed = true;
    for (const stopping of this.#reviews.keys()) stopping.abort(new Error('The application is closing.'));
    await Promise.allSettled(this.#reviews.values());
  }

  async #review(
    input: ImprovementEvolveSchema,
    agent: Call['agent'],
    signal: AbortSignal,
  ): Promise<ImprovementEvolvedSchema> {
    const { services } = this;
    const profile = effectiveProfile(services.store.get(), 'high');
    let found: ReturnType<typeof services.catalog.destination> | undefined; // seldom needed, and it can take a sign-in
    const destination = () => {
      found ??= services.catalog.destination(profile.provider, profile.model);
      return found;
    };
    const { connectionSources: own } = await services.agents.get(input.agentId);
    const holdsAccountData = own?.length || agent?.connectionSources.length;
    if (holdsAccountData && !(await destination())) throw new Refusal('AGENT_PROTECTED', DATA_STAYS);
    const reader = { destination, isAgentAsking: agent !== undefined };
    const { observations, sources } = await gatherEvidence(services, input, reader);
    const review: EvolveServices = {
      agents: services.improvements,
      highProfileEvolve: (question) => runHighProfileAgentEvolve(services, profile, question, signal),
      beforeStoring: async (directory) => {
        if (sources.length > 0) await services.agents.recordResourceSources(input.agentId, directory, sources);
      },
    };
    return evolve(review, input, observations, signal);
  }
}

const DATA_STAYS =
  'The request, or what this Agent goes by, holds data of connected accounts, which goes only to a model behind HTTPS. Choose another High model.';
