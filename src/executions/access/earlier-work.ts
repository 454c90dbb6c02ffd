import type { ConnectedAccounts } from '../../connections/service.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import {
  type ConnectionBindingsSchema,
  includesConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import { Refusal } from '../../contracts/operation.js';
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { isInside } from '../../kernel/canonical-path.js';
import type { Providers } from '../../models/service.js';
import type { Execution } from '../execution.js';
import type { ExecutionRecords } from '../records/execution-records.js';
import { givenFolders } from './given-files.js';

export interface EarlierWorkServices {
  readonly catalog: Pick<Providers['catalog'], 'destination'>;
  readonly records: Pick<ExecutionRecords, 'find' | 'readSnapshot'>;
  readonly accounts: Pick<ConnectedAccounts, 'disclosure'>;
}

/** The run whose agent wants to see something. */
export interface Viewer extends Pick<Execution, 'agentContext' | 'profile'> {
  readonly id: string;
}

/** What a run has left behind. */
export interface Work {
  /** The accounts whose data is in the work. */
  readonly sources: ConnectionBindingsSchema;
  /** All agents that had a hand in the work; none for what the application or the user has made of it. */
  readonly makers: readonly string[];
  readonly executionId: string | null;
  /** The work is the whole run, with all that it has read; not only a file that it has published. */
  readonly isRun?: boolean;
}

export const workOf = ({ attribution, contributors = [] }: OutputWriteResultSchema): Work => ({
  sources: attribution.connectionSources ?? [],
  makers: contributors,
  executionId: attribution.executionId,
});

/** Decides who is shown what earlier runs have made of account data: it is as good as the data itself. */
export class EarlierWork {
  readonly #hearing = new WeakMap<AgentContext, Promise<boolean>>();
  /** Runs that are over, by id: a search through files asks for the same ones again and again. */
  readonly #ended = new Map<string, RunAccounts>();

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

  /** What the agent is told when its model may not hear of these accounts. */
  async refusalToHear(viewer: Viewer, sources: ConnectionBindingsSchema): Promise<string | undefined> {
    return sources.length === 0 || (await this.mayHear(viewer)) ? undefined : NO_SAFE_MODEL;
  }

  /** What the agent is told when it may not see all of this now. */
  async refusalOf(viewer: Viewer, works: readonly Work[]): Promise<string | undefined> {
    const { agentContext: context } = viewer;
    if (!context) return undefined;
    const administers = context.id === 'create-agent' && context.ownership === 'system' && context.actsForUser;
    if (!administers && (await this.#hasReadMore(context, works))) {
      return context.id === ASSISTANT_ID ? ASK_READER : NO_FOLDER;
    }
    const ofAccounts = works.filter(({ sources }) => sources.length > 0);
    if (ofAccounts.length === 0) return undefined;
    if (!(await this.mayHear(viewer))) return NO_SAFE_MODEL;
    if (administers) return undefined;

    const answers = new Map<string, Promise<boolean>>(); // thousands of files can come from the same few accounts
    const mayUse = (sources: ConnectionBindingsSchema) => {
      const key = JSON.stringify(sources);
      const answer = answers.get(key) ?? this.#mayUse(context, sources);
      answers.set(key, answer);
      return answer;
    };
    for (const work of ofAccounts) {
      if (await mayUse(work.sources)) continue;
      const isOwn = work.makers.length > 0 && work.makers.every((id) => id === context.id);
      if (!isOwn) return context.id === ASSISTANT_ID ? ASK_MAKER : NO_ACCOUNT;
      const needed = await this.#neededByMaker(work, viewer.id === work.executionId ? context : undefined);
      if (needed.length > 0 && !(await mayUse(needed))) return NO_ACCOUNT;
    }
    return undefined;
  }

  /** Whether another agent's run could read files of the user that this agent was not given. */
  async #hasReadMore(context: AgentContext, works: readonly Work[]): Promise<boolean> {
    const own = givenFolders(context);
    for (const { isRun, makers, executionId } of works) {
      if (!isRun || executionId === null || makers.includes(context.id) || context.coding) continue;
      const snapshot = await this.services.records.readSnapshot(executionId);
      const isGiven = (path: string) => own.some((folder) => isInside(folder, path));
      if (!snapshot || !givenFolders(snapshot.context).every(isGiven)) return true;
    }
    return false;
  }

  async #mayUse(context: AgentContext, sources: ConnectionBindingsSchema): Promise<boolean> {
    const { connectionConsent: consent, selectedConnectionIds: _, ...anyTask } = context;
    if (!consent) return false;
    const { disclosure } = this.services.accounts;
    return disclosure.authorize({ ...anyTask, connectionConsent: consent }, consent.destination, sources);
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

  async #accountsOf(executionId: string): Promise<RunAccounts> {
    const known = this.#ended.get(executionId);
    if (known) return known;
    try {
      const { connectionSources: seen, outcome } = await this.services.records.find(executionId);
      const accounts = { seen, had: outcome.selectedConnectionIds };
      if (this.#ended.size >= MAX_ENDED) this.#ended.clear();
      if (outcome.status !== 'running') this.#ended.set(executionId, accounts);
      return accounts;
    } catch (error) {
      if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') return {};
      throw error;
    }
  }
}

/** Of one run: whose data it has seen, and which accounts it could ask. */
interface RunAccounts {
  readonly seen?: ConnectionBindingsSchema | undefined;
  readonly had?: readonly string[] | undefined;
}

const MAX_ENDED = 5_000;
const NO_SAFE_MODEL =
  'This holds data of connected accounts, which goes only to a model behind HTTPS. The user can choose another model profile for this Agent.';
const NO_ACCOUNT =
  'This holds data of a connected account that this Agent may not use. The user can allow the account in Resources and assign it to this Agent in Agent Settings.';
const NO_FOLDER =
  'That Agent could read files of the user that were not given to this one. The user can show you the answer, or select the same inputs in Agent Settings.';
const ASK_READER =
  "That Agent could read files of the user that were given to it alone. Hand the user's request over to it with agents.handoff; the user sees its answer.";
const ASK_MAKER =
  "This holds data of a connected account that this Agent may not use. Hand the user's request over to the Agent that has made it, with agents.handoff; the user sees its answer.";
