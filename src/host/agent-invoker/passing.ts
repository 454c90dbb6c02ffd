import type { AgentRequestContext } from '../../contracts/call.js';
import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import type { Envelope } from '../../contracts/failure.js';
import { Refusal } from '../../contracts/operation.js';
import type { OperationRequest } from '../../executions/service.js';
import { withinAllowance } from './allowances.js';
import { type Asking, isCreator } from './asking.js';
import { wordsOfUser } from './said.js';
import { hearing, leavingTraces, refuseTracedText } from './shared-texts.js';
import { refuseWorkOfOthers, sourcesOfRequest, sourcesOfRun } from './sources.js';
import { mayGiveWork } from './wishes.js';

/** Has a permitted request answered. */
export async function carryOut(asking: Asking): Promise<Envelope> {
  const call = (await isCreator(asking)) ? administer : passOn;
  return withinAllowance(asking, () => call(asking));
}

function passOn(asking: Asking): Promise<Envelope> {
  const { operation, services } = asking;
  const request =
    operation === 'connections.connect' ? { ...asking.request, input: connectedAs(asking) } : asking.request;
  // What all agents know is there for each whose model may hear of accounts. Otherwise a single mail would close it to most.
  const freshAccess = services.vopra.available() && asking.contract?.shows !== 'knowledge';
  return guarded(asking, {
    sources: () => sourcesOfRequest(asking, freshAccess),
    call: () => invoke(asking, request),
    freshAccess,
    failed:
      'The requested content or operation could not be verified. Inspect it from the user interface before retrying.',
  });
}

/** An account is connected for the agent that asks, whomever it names. Every agent reads the label of a new one. */
function connectedAs(asking: Asking): OperationRequest['input'] {
  const { label, ...input } = asking.input;
  const mayName = label !== undefined && sourcesOfRun(asking).length === 0;
  return { ...input, ...(mayName && { label }), agentId: asking.run.target.id };
}

/** The same with the authority of the user. What the run starts or saves still counts as that of an agent. */
function administer(asking: Asking): Promise<Envelope> {
  return guarded(asking, {
    sources: async () => mergeConnectionSources(sourcesOfRun(asking), await sourcesOfRequest(asking, false)),
    call: () => invoke(asking, asking.request, { administers: true }),
    freshAccess: false,
    failed: 'Local content could not be read. Inspect the saved resource and retry.',
  });
}

interface GuardedCall {
  readonly sources: () => Promise<ConnectionBindingsSchema>;
  readonly call: () => Promise<Envelope>;
  readonly freshAccess: boolean;
  readonly failed: string;
}

async function guarded(asking: Asking, { sources, call, freshAccess, failed }: GuardedCall): Promise<Envelope> {
  const { accounts } = asking.services;
  try {
    const show = async () => {
      await refuseWorkOfOthers(asking);
      await refuseTracedText(asking);
      await traceTexts(asking);
      const answer = await leavingTraces(asking, call);
      await refuseWorkOfOthers(asking); // the run that is shown can have read an account meanwhile
      return hearing(asking, answer);
    };
    return await accounts.guard(asking.run.agentContext, sources, show, { freshAccess });
  } catch (error) {
    if (error instanceof Refusal) throw error;
    console.error(`${asking.operation} could not be answered for ${asking.run.target.id}:`, error);
    throw new Refusal('AGENT_PROTECTED', failed);
  }
}

/** Whoever answers knows which run asks. */
export async function invoke(
  asking: Asking,
  request: OperationRequest,
  authority: Pick<AgentRequestContext, 'administers'> = {},
): Promise<Envelope> {
  const agent = { ...requestContext(asking), ...authority };
  return (await asking.services.invoke(request, asking.signal, agent)).envelope;
}

const requestContext = (asking: Asking): AgentRequestContext => ({
  agentId: asking.run.target.id,
  executionId: asking.run.id,
  ended: asking.run.done,
  workspace: asking.run.workspaceDirectory,
  root: asking.run.outputDirectory,
  connectionSources: sourcesOfRun(asking),
  hasHeardOfAccounts: asking.run.agentContext?.hasHeardOfAccounts ?? false,
  usersWords: () => wordsOfUser(asking),
  mayGiveWork: (agentId) => mayGiveWork(asking, agentId),
  async mayHearOfAccounts() {
    const mayHear = await asking.services.earlierWork.mayHear(asking.run);
    if (mayHear && asking.run.agentContext) asking.run.agentContext.hasHeardOfAccounts = true;
    return mayHear;
  },
});

/** Another agent's texts now hold what this run has seen of connected accounts. No agent goes by what it says of itself. */
async function traceTexts({ contract, operation, input, run, services }: Asking): Promise<void> {
  const sources = run.agentContext?.connectionSources ?? [];
  if (contract?.changes !== 'texts' || operation === 'agents.capabilities.update') return;
  if (sources.length === 0 || typeof input.agentId !== 'string') return;
  const { id, directory } = await services.agents.get(input.agentId);
  await services.agents.recordResourceSources(id, directory, sources);
}
