import type { AgentRequestContext } from '../../contracts/call.js';
import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import type { Envelope } from '../../contracts/failure.js';
import { Refusal } from '../../contracts/operation.js';
import type { OperationRequest } from '../../executions/service.js';
import type { Asking } from './asking.js';
import { refuseWorkOfOthers, sourcesOfRequest, sourcesOfRun, sourcesOfWork } from './sources.js';

/** Has a permitted request answered. */
export function passOn(asking: Asking): Promise<Envelope> {
  const { operation, input, run, services } = asking;
  const isAttributed = /^(agents|connections|output|syslog|devices\.snapshots|ontology)\./.test(operation);
  // An account is connected for the agent that asks, whomever it names.
  const request =
    operation === 'connections.connect'
      ? { ...asking.request, input: { ...input, agentId: run.target.id } }
      : asking.request;
  return guarded(asking, {
    sources: () => sourcesOfRequest(asking),
    call: () => invoke(asking, request, isAttributed),
    freshAccess: services.vopra.available(),
    failed:
      'The requested content or operation could not be verified. Inspect it from the user interface before retrying.',
  });
}

/** The same with the authority of the user. What the run starts or saves still counts as that of an agent. */
export function administer(asking: Asking): Promise<Envelope> {
  const isAttributed =
    /^agents\.(capabilities\.|create$|update$)|^connections\.|^(output\.write|execution\.start|skills\.library\.import)$/;
  return guarded(asking, {
    sources: async () => mergeConnectionSources(sourcesOfRun(asking), await sourcesOfWork(asking)),
    call: async () => {
      await traceResources(asking);
      return invoke(asking, asking.request, isAttributed.test(asking.operation));
    },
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
      const answer = await call();
      await refuseWorkOfOthers(asking); // the run that is shown can have read an account meanwhile
      return answer;
    };
    return await accounts.guard(asking.run.agentContext, sources, show, { freshAccess });
  } catch (error) {
    if (error instanceof Refusal) throw error;
    console.error(`${asking.operation} could not be answered for ${asking.run.target.id}:`, error);
    throw new Refusal('AGENT_PROTECTED', failed);
  }
}

export async function invoke(asking: Asking, request: OperationRequest, isAttributed: boolean): Promise<Envelope> {
  const { signal, services } = asking;
  return (await services.invoke(request, signal, isAttributed ? requestContext(asking) : undefined)).envelope;
}

const requestContext = (asking: Asking): AgentRequestContext => ({
  agentId: asking.run.target.id,
  executionId: asking.run.id,
  workspace: asking.run.workspaceDirectory,
  root: asking.run.outputDirectory,
  connectionSources: sourcesOfRun(asking),
  mayHearOfAccounts: () => asking.services.earlierWork.mayHear(asking.run),
});

/** Another agent's files now hold what this run has seen of connected accounts. */
async function traceResources(asking: Asking): Promise<void> {
  const { operation, input, isMutation, services } = asking;
  const sources = sourcesOfRun(asking);
  if (!isMutation || sources.length === 0 || typeof input.agentId !== 'string') return;
  if (!/^(resources|agents\.improvements)\./.test(operation)) return;
  const { id, directory } = await services.agents.get(input.agentId);
  await services.agents.recordResourceSources(id, directory, sources);
}
