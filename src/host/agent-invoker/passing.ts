import type { AgentRequestContext } from '../../contracts/call.js';
import { mergeConnectionSources } from '../../contracts/connections/connection-bindings.js';
import type { Envelope } from '../../contracts/failure.js';
import { Refusal } from '../../contracts/operation.js';
import type { OperationRequest } from '../../executions/service.js';
import { withinAllowance } from './allowances.js';
import { type Asking, isCreator } from './asking.js';
import { wordsOfUser } from './said.js';
import { leavingTraces, refuseTracedText, visibleAnswer } from './shared-texts.js';
import { refuseWorkOfOthers, sourcesOfRequest, sourcesOfRun } from './sources.js';
import { mayGiveWork } from './wishes.js';

/** Has a permitted request answered. */
export async function carryOut(asking: Asking): Promise<Envelope> {
  const administers = await isCreator(asking);
  return withinAllowance(asking, () => guarded(asking, administers));
}

/**
 * Answers a request, and notes whose account data the run knows from then on. What the run starts or saves counts as that of an
 * agent, also when it has the authority of the user.
 */
async function guarded(asking: Asking, administers: boolean): Promise<Envelope> {
  const { contract, operation, run, services } = asking;
  // What all agents know is there for each whose model may hear of accounts. Otherwise a single mail would close it to most.
  const freshAccess = !administers && services.vopra.available() && contract?.shows !== 'knowledge';
  const sources = async () =>
    administers
      ? mergeConnectionSources(sourcesOfRun(asking), await sourcesOfRequest(asking, false))
      : sourcesOfRequest(asking, freshAccess);
  const show = async () => {
    await refuseWorkOfOthers(asking);
    await refuseTracedText(asking);
    const answer = await leavingTraces(asking, () => invoke(asking, requestOf(asking, administers), administers));
    await refuseWorkOfOthers(asking); // the run that is shown can have read an account meanwhile
    return visibleAnswer(asking, answer);
  };
  try {
    return await services.accounts.guard(run.agentContext, sources, show, { freshAccess });
  } catch (error) {
    if (error instanceof Refusal) throw error;
    console.error(`${operation} could not be answered for ${run.target.id}:`, error);
    throw new Refusal('AGENT_PROTECTED', administers ? UNREADABLE : UNVERIFIED);
  }
}

const UNREADABLE = 'Local content could not be read. Inspect the saved resource and retry.';
const UNVERIFIED =
  'The requested content or operation could not be verified. Inspect it from the user interface before retrying.';

/** An account is connected for the agent that asks, whomever it names. Every agent reads the label of a new one. */
function requestOf(asking: Asking, administers: boolean): OperationRequest {
  if (administers || asking.operation !== 'connections.connect') return asking.request;
  const { label, ...input } = asking.input;
  const mayName = label !== undefined && sourcesOfRun(asking).length === 0;
  return { ...asking.request, input: { ...input, ...(mayName && { label }), agentId: asking.run.target.id } };
}

/** Whoever answers knows which run asks. */
export async function invoke(asking: Asking, request: OperationRequest, administers = false): Promise<Envelope> {
  const agent = { ...requestContext(asking), ...(administers && { administers }) };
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
