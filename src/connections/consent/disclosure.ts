import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { conflict } from '../../contracts/agents/refusals.js';
import { selectedBindings } from '../../contracts/agents/resource-selection.js';
import { filterConnectorBindings } from '../../contracts/connections/account-selection.js';
import {
  type ConnectionBindingsSchema,
  includesConnectionSources,
  mergeConnectionSources,
  sameBindings,
} from '../../contracts/connections/connection-bindings.js';
import {
  ConnectionConsentSchema,
  type ModelDestinationSchema,
  sameDestination,
} from '../../contracts/connections/consent.js';
import { Refusal } from '../../contracts/operation.js';
import { digestId } from '../digest-id.js';
import { permitsAll, type ReviewServices, reviewAgent } from './review.js';

type Bindings = ConnectionBindingsSchema;

/**
 * Whether a run may still show account data to its model. The approval that it began with is compared with how things stand
 * now, so it ends with whatever it was given for: the account's sign-in, the model, the user's word.
 */
export class ConnectionDisclosure {
  constructor(private readonly services: ReviewServices) {}

  /**
   * What all agents may send to this model; null when that is nothing. Beside it stands what the user lets the named agent
   * alone send there.
   */
  async captureApplication(
    destination: ModelDestinationSchema,
    agentId?: string,
  ): Promise<ConnectionConsentSchema | null> {
    const { connections } = this.services;
    const bindings = connections.applicationBindings();
    const accounts = bindings.map(({ connectionId }) => connections.inspect(connectionId));
    const grants = accounts.flatMap(({ applicationGrant }) => applicationGrant ?? []);
    const [first] = grants;
    if (!first) return null;
    const own = agentId === undefined ? null : await this.#ownApproval(agentId, destination);
    const ids = [...grants, ...(own ? [own] : [])].map(({ id }) => id);
    return ConnectionConsentSchema.parse({
      scope: 'application',
      id: digestId(JSON.stringify(ids.sort())),
      policyVersion: 1,
      approvedAt: first.approvedAt,
      destination,
      bindings: [...bindings, ...(own?.bindings ?? [])],
      authorizations: [
        ...accounts.map(({ id, authorizationGeneration }) => ({
          connectionId: id,
          generation: authorizationGeneration,
        })),
        ...(own?.authorizations ?? []),
      ],
    });
  }

  /** The agent's own approval, as long as it counts. None of its accounts is approved for all agents then. */
  async #ownApproval(agentId: string, destination: ModelDestinationSchema): Promise<ConnectionConsentSchema | null> {
    const { connectionConsent: consent } = await this.services.agents.get(agentId);
    if (!consent) return null;
    const isGiven = await isYes(async () => {
      const review = await reviewAgent(this.services, agentId);
      const { connections: bindings = [] } = review.agent;
      return sameDestination(review.destination, destination) && permitsAll(consent, review, { destination, bindings });
    });
    return isGiven ? consent : null;
  }

  /** Whether the run's approval covers the required accounts or, without any, all those of the task. */
  async authorize(context: AgentContext, destination: ModelDestinationSchema, required?: Bindings): Promise<boolean> {
    const { connections: own = [], selectedConnectionIds: selected, connectionConsent: consent } = context;
    const isSelected = ({ connectionId }: Bindings[number]) => selected?.includes(connectionId) ?? true;
    if (!consent || (required && !(includesConnectionSources(own, required) && required.every(isSelected))))
      return false;
    return isYes(() =>
      consent.scope === 'application'
        ? this.#allowsApplication({ context, consent, destination }, required ?? own.filter(isSelected))
        : this.#allowsAgent({ context, consent, destination }),
    );
  }

  /** What the run has seen already may go on to the approved model, whatever has become of the account. */
  async authorizeModel(
    { id, cwd, connectionConsent }: AgentContext,
    destination: ModelDestinationSchema,
  ): Promise<boolean> {
    return isYes(
      async () =>
        !!connectionConsent &&
        sameDestination(connectionConsent.destination, destination) &&
        (await this.services.agents.get(id)).directory === cwd,
    );
  }

  /** Notes that the run has seen data of these accounts. */
  async retainSources(context: AgentContext, sources: Bindings): Promise<void> {
    const { connectionConsent: consent } = context;
    if (!consent || !(await this.authorize(context, consent.destination, sources))) {
      throw conflict('Data-sharing approval is no longer valid.');
    }
    context.connectionSources = mergeConnectionSources(context.connectionSources ?? [], sources);
  }

  async #allowsApplication({ context, consent, destination }: Demand, needed: Bindings): Promise<boolean> {
    const now = await this.captureApplication(destination, context.id);
    const { directory } = await this.services.agents.get(context.id);
    const isSameSignIn = ({ connectionId }: Bindings[number]) => {
      const generation = generationOf(consent, connectionId);
      return generation !== undefined && generation === generationOf(now, connectionId);
    };
    return (
      now !== null &&
      directory === context.cwd &&
      needed.every(isSameSignIn) &&
      includesConnectionSources(this.#usable(context, now.bindings), needed) &&
      sameDestination(consent.destination, destination)
    );
  }

  async #allowsAgent({ context, consent, destination }: Demand): Promise<boolean> {
    const { connections: own = [] } = context;
    const review = await reviewAgent(this.services, context.id); // refuses accounts that are approved for all agents by now
    const { connections: bindings = [], connectionConsent: stored, directory } = review.agent;
    return (
      stored?.id === consent.id &&
      directory === context.cwd &&
      sameBindings(own, this.#usable(context, bindings)) &&
      sameDestination(review.destination, destination) &&
      permitsAll(stored, review, { destination, bindings: own })
    );
  }

  /** Those of the accounts that the run's agent had switched on. */
  #usable({ enabledConnectors, resourceSelection }: AgentContext, bindings: Bindings): Bindings {
    const accounts = this.services.connections.list();
    return selectedBindings(
      filterConnectorBindings(bindings, accounts, enabledConnectors, resourceSelection),
      resourceSelection,
    );
  }
}

interface Demand {
  readonly context: AgentContext;
  readonly consent: ConnectionConsentSchema;
  readonly destination: ModelDestinationSchema;
}

const generationOf = (consent: ConnectionConsentSchema | null, id: string): number | undefined =>
  consent?.authorizations.find(({ connectionId }) => connectionId === id)?.generation;

/** Whatever is unclear means no. */
async function isYes(question: () => Promise<boolean>): Promise<boolean> {
  try {
    return await question();
  } catch (error) {
    if (!(error instanceof Refusal)) console.error('The approval to use account data could not be judged:', error);
    return false;
  }
}
