import type { ConnectedAccounts } from '../connections/service.js';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import {
  type ConnectionBindingsSchema,
  includesConnectionSources,
} from '../contracts/connections/connection-bindings.js';
import { Refusal } from '../contracts/operation.js';
import type { OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import type { Providers } from '../models/service.js';
import type { Execution } from './execution.js';
import type { ExecutionRecords } from './execution-records.js';

export interface EarlierWorkServices {
  readonly catalog: Pick<Providers['catalog'], 'destination'>;
  readonly records: Pick<ExecutionRecords, 'find'>;
  readonly accounts: Pick<ConnectedAccounts, 'disclosure'>;
}

/** The run whose agent wants to see something. */
export interface Viewer extends Pick<Execution, 'agentContext' | 'profile'> {
  readonly id: string;
}

/** What a run has left behind. */
export interface Work {
  /** The accounts whose data is in it. */
  readonly sources: ConnectionBindingsSchema;
  /** All agents that had a hand in it; none for what the application or the user has made of it. */
  readonly makers: readonly string[];
  readonly executionId: string | null;
}

export const workOf = ({ attribution, contributors = [] }: OutputWriteResultSchema): Work => ({
  sources: attribution.connectionSources ?? [],
  makers: contributors,
  executionId: attribution.executionId,
});

/** Decides who is shown what earlier runs have made of account data: it is as good as the data itself. */
export class EarlierWork {
  readonly #hearing = new WeakMap<AgentContext, Promise<boolean>>();

  constructor(private readonly services: EarlierWorkServices) {}

  /** Whether the model of the run may hear of accounts. */
  mayHear({ agentContext: context, profile }: Viewer): Promise<boolean> {
    if (!context || context.connectionConsent) return Promise.resolve(true); // its worker speaks to the approved model only
    const hearing = this.#hearing.get(context) ?? this.#hasDestination(profile);
    this.#hearing.set(context, hearing);
    return hearing;
  }

  async #hasDestination({ provider, model }: Viewer['profile']): Promise<boolean> {
    return (await this.services.catalog.destination(provider, model)) !== null;
  }

  /** What the agent is told when it may not see the work now. */
  async refusalOf(viewer: Viewer, work: Work): Promise<string | undefined> {
    const { agentContext: context } = viewer;
    if (!context || work.sources.length === 0) return undefined;
    if (!(await this.mayHear(viewer))) return NO_SAFE_MODEL;
    if (context.id === 'create-agent' && context.ownership === 'system') return undefined; // it acts for the user
    const isOwn = work.makers.length > 0 && work.makers.every((id) => id === context.id);
    const needed = isOwn
      ? await this.#neededByMaker(work, viewer.id === work.executionId ? context : undefined)
      : work.sources;
    if (needed.length === 0) return undefined;
    const { connectionConsent: consent, selectedConnectionIds: _, ...anyTask } = context;
    const mayUse =
      consent &&
      (await this.services.accounts.disclosure.authorize(
        { ...anyTask, connectionConsent: consent },
        consent.destination,
        needed,
      ));
    return mayUse ? undefined : NO_ACCOUNT;
  }

  /** The accounts whose data a run may have seen in a mere list: of others' accounts it learns nothing there. */
  seenInList({ agentContext: context }: Viewer, sources: ConnectionBindingsSchema): ConnectionBindingsSchema {
    if (!context?.connectionConsent) return [];
    return sources.filter((source) => includesConnectionSources(context.connections, [source]));
  }

  /**
   * An agent may always see what it was given: a request that was handed over to it, say. What it has read itself, it sees
   * as long as it has the account.
   */
  async #neededByMaker({ sources, executionId }: Work, live?: AgentContext): Promise<ConnectionBindingsSchema> {
    const { seen = [], had = [] } = live
      ? { seen: live.connectionSources, had: live.selectedConnectionIds }
      : await this.#accountsOf(executionId ?? '');
    const wasGiven = (id: string) => seen.some(({ connectionId }) => connectionId === id) && !had.includes(id);
    return sources.filter(({ connectionId }) => !wasGiven(connectionId));
  }

  async #accountsOf(executionId: string) {
    try {
      const { connectionSources: seen, outcome } = await this.services.records.find(executionId);
      return { seen, had: outcome.selectedConnectionIds };
    } catch (error) {
      if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') return {};
      throw error;
    }
  }
}

const NO_SAFE_MODEL =
  'This holds data of connected accounts, which goes only to a model behind HTTPS. The user can choose another model profile for this Agent.';
const NO_ACCOUNT =
  'This holds data of a connected account that this Agent may not use. The user can allow the account in Resources and assign it to this Agent in Agent Settings.';
