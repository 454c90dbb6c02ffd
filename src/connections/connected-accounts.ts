import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { ConnectionBindingsSchema } from '../contracts/connections/connection-bindings.js';
import type { ConnectionConsentSchema, ModelDestinationSchema } from '../contracts/connections/consent.js';
import { Refusal } from '../contracts/operation.js';

type Sources = ConnectionBindingsSchema;

/**
 * What runs of agents need of the user's connected accounts. Its services throw a `Refusal` when they have words for the
 * agent; it is not shown other errors.
 */
export interface ConnectedAccounts {
  /** The user's approval to send account data to a model. */
  readonly disclosure: {
    /** What all agents may send to this model; null when that is nothing. */
    captureApplication(destination: ModelDestinationSchema): Promise<ConnectionConsentSchema | null>;
    /** Whether the approval of the run still covers the model and, when given, these accounts. */
    authorize(context: AgentContext, destination: ModelDestinationSchema, required?: Sources): Promise<boolean>;
    authorizeModel(context: AgentContext, destination: ModelDestinationSchema): Promise<boolean>;
    /** Notes that the run has seen data of these accounts. Refuses when it may not. */
    retainSources(context: AgentContext, sources: Sources): Promise<void>;
  };
  /**
   * Makes a call whose result may hold account data. `sources` tells, before and after it, whose data that is, and the
   * context keeps them. With fresh access, the user's approval must cover them at this moment.
   */
  readonly guard: <Result>(
    context: AgentContext | undefined,
    sources: () => Promise<Sources>,
    call: () => Promise<Result>,
    options: { readonly freshAccess: boolean },
  ) => Promise<Result>;

  readonly mail: { invoke(operation: string, input: unknown, signal: AbortSignal): Promise<unknown> };
  readonly databases: {
    invoke(operation: string, input: unknown, owner: string, signal: AbortSignal): Promise<unknown>;
    /** Ends what the owner has begun, and forgets what it has read. */
    clearOwner(owner: string): void;
  };
  readonly connectors: {
    read(context: AgentContext, executionId: string, input: unknown, signal: AbortSignal): Promise<unknown>;
    result(context: AgentContext, executionId: string, input: unknown, signal: AbortSignal): Promise<unknown>;
  };
  /** The account of a change that waits for the user's review. */
  connectionOfChange(changeId: string): string | undefined;
}

const refuse = async (): Promise<never> => {
  throw new Refusal('AGENT_PROTECTED', 'Connected data access is not configured.');
};

/** Stands in where no accounts are kept: nothing of them is read, and nothing that came from them is passed on. */
export const noAccounts: ConnectedAccounts = {
  disclosure: {
    captureApplication: async () => null,
    authorize: async () => false,
    authorizeModel: async () => false,
    retainSources: refuse,
  },
  guard: async (_context, sources, call, { freshAccess }) =>
    freshAccess && (await sources()).length > 0 ? refuse() : call(),
  mail: { invoke: refuse },
  databases: { invoke: refuse, clearOwner: () => {} },
  connectors: { read: refuse, result: refuse },
  connectionOfChange: () => undefined,
};
