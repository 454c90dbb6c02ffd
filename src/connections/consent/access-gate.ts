import type { AgentContext } from '../../contracts/agents/agent-context.js';
import {
  type ConnectionBindingsSchema,
  includesConnectionSources,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import { Refusal } from '../../contracts/operation.js';
import type { ConnectionDisclosure } from './disclosure.js';

type Sources = ConnectionBindingsSchema;

/** Stands around every call of a run whose result may hold account data. */
export class ConnectedDataAccess {
  constructor(private readonly disclosure: Pick<ConnectionDisclosure, 'authorize' | 'retainSources'>) {}

  /**
   * `sources` tells, before and after the call, whose data it deals with; the run counts as having seen that from now on. With
   * fresh access the user's approval must cover it at every step, or nobody gets the result.
   */
  async read<Result>(
    context: AgentContext | undefined,
    sources: () => Promise<Sources>,
    call: () => Promise<Result>,
    { freshAccess }: { readonly freshAccess: boolean },
  ): Promise<Result> {
    const require = (needed: Sources) => (freshAccess ? this.#require(context, needed) : undefined);
    const before = await sources();
    await require(before);
    const result = await call();
    const retained = mergeConnectionSources(before, await sources());
    await require(retained);
    if (context && retained.length > 0) {
      if (freshAccess) await this.disclosure.retainSources(context, retained);
      else context.connectionSources = mergeConnectionSources(context.connectionSources ?? [], retained);
    }
    await require(retained);
    return result;
  }

  async #require(context: AgentContext | undefined, sources: Sources): Promise<void> {
    if (sources.length === 0) return;
    const { connectionConsent: consent, connections = [] } = context ?? {};
    const isAssigned = includesConnectionSources(connections, sources);
    if (context && consent && isAssigned && (await this.disclosure.authorize(context, consent.destination, sources))) {
      return;
    }
    const isElsewhere =
      consent?.scope === 'application' && !isAssigned && includesConnectionSources(consent.bindings, sources);
    throw new Refusal('AGENT_PROTECTED', isElsewhere ? DELEGATE : CONNECT);
  }
}

const DELEGATE =
  "This content includes connected-account data from a connector that is not enabled for this Agent. Use agents.handoff to delegate to an eligible Agent (such as the Agent that produced the report), or enable the connector in this Agent's settings before retrying.";
const CONNECT =
  'This content includes connected-account data. Use connections.connect to review app access for its source accounts, then continue after the user confirms.';
