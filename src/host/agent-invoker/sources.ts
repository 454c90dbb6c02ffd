import { accountsOf } from '../../agents/service.js';
import { isAmong } from '../../contracts/catalogue.js';
import { VOPRA_CONNECTION_ID } from '../../contracts/connections/account.js';
import {
  type ConnectionBindingsSchema,
  grantedSources,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import { Refusal, type Shown } from '../../contracts/operation.js';
import { type Work, workOf } from '../../executions/service.js';
import { ontologySources } from '../../ontology/service.js';
import type { Asking } from './asking.js';

type Sources = ConnectionBindingsSchema;

const merged = (lists: readonly (Sources | undefined)[]): Sources =>
  lists.reduce<Sources>((all, sources = []) => mergeConnectionSources(all, sources), []);

/** The accounts whose data the run has seen so far. */
export const sourcesOfRun = ({ run }: Asking): Sources => run.agentContext?.connectionSources ?? [];

const vopraAccount: Sources = [{ connectionId: VOPRA_CONNECTION_ID, capabilities: ['vopra.manage'] }];

/** The accounts whose data can be in what a request shows. */
const sourcesOf: { readonly [Kind in Shown]: (asking: Asking, isChecked: boolean) => Sources | Promise<Sources> } = {
  nothing: () => [],
  names: () => [], // like what agents share, they are looked at one by one in the answer
  agents: async (asking, isChecked) => seenInList(asking, isChecked, await sourcesOfAgents(asking)),
  texts: sourcesOfTexts,
  schedules: sourcesOfTexts,
  conversations: sourcesOfTexts,
  shared: () => [],
  outputs: async (asking, isChecked) => seenInList(asking, isChecked, await sourcesOfOutputs(asking)),
  work: sourcesOfWork,
  knowledge: ({ services }) => ontologySources(services.ontology),
  // The others have a gate, which asks for the approval and notes them itself.
  accounts: ({ operation }) => (isAmong(operation, ['vopra']) ? vopraAccount : []),
};

/**
 * The accounts whose data can be in what the request shows or takes along. `isChecked` when the user's approval has to cover
 * them anew: then a mere list counts as a whole.
 */
export async function sourcesOfRequest(asking: Asking, isChecked: boolean): Promise<Sources> {
  const { contract, isMutation, writesOntology } = asking;
  const shown = await sourcesOf[contract?.shows ?? 'nothing'](asking, isChecked);
  if (!isMutation && !writesOntology) return shown;
  return merged([isChecked ? sourcesOfOwnAccounts(asking) : sourcesOfRun(asking), shown]);
}

/**
 * The accounts that the agent itself may use. Of the others in its run it has only heard, in what all agents know or in what
 * was handed over to it.
 */
function sourcesOfOwnAccounts(asking: Asking): Sources {
  const { connections = [], selectedConnectionIds: selected } = asking.run.agentContext ?? {};
  const own = connections.filter(({ connectionId }) => selected?.includes(connectionId) ?? true);
  return grantedSources(own, sourcesOfRun(asking));
}

/** Throws what the agent is told when the request would show it what it may not see. */
export async function refuseWorkOfOthers(asking: Asking): Promise<void> {
  const { run, services } = asking;
  const { earlierWork } = services;
  const shows = asking.contract?.shows ?? 'nothing';
  const refusal =
    shows === 'work'
      ? await earlierWork.refusalOf(run, await worksIn(asking))
      : shows === 'knowledge'
        ? await earlierWork.refusalToHear(run, await ontologySources(services.ontology))
        : isText(shows) && !isOwnText(asking) && (await earlierWork.refusalToHear(run, await sourcesOfTexts(asking)));
  if (refusal) throw new Refusal('AGENT_PROTECTED', refusal);
}

const isText = (shows: Shown): boolean => shows === 'texts' || shows === 'schedules' || shows === 'conversations';
/** Whether the request asks for texts of the agent that asks. What an agent is made of, it is told in any case. */
const isOwnText = ({ input, run }: Asking): boolean => input.agentId === run.target.id;

async function sourcesOfTexts(asking: Asking): Promise<Sources> {
  const { contract, input, run, services } = asking;
  if (contract?.shows === 'schedules') {
    return services.schedules.connectionSources(typeof input.scheduleId === 'string' ? input.scheduleId : undefined);
  }
  const sources = await sourcesOfAgents(asking);
  if (contract?.shows === 'conversations' && typeof input.agentId === 'string') {
    return merged([sources, await accountsOf(services, input.agentId)]);
  }
  const isSeen = sources.length > 0 && (!isOwnText(asking) || (await services.earlierWork.mayHear(run)));
  return isSeen ? sources : [];
}

/**
 * A mere list tells nothing of others' accounts, but a name can: from now on the run asks before it passes anything on to the
 * web. Models that may not hear of accounts get no such names.
 */
async function seenInList({ run, services }: Asking, isChecked: boolean, listed: Sources): Promise<Sources> {
  const { earlierWork } = services;
  if (run.agentContext && listed.length > 0 && (await earlierWork.mayHear(run))) {
    run.agentContext.hasHeardOfAccounts = true;
  }
  return isChecked ? listed : earlierWork.seenInList(run, listed);
}

async function sourcesOfAgents({ input: { agentId }, services: { agents } }: Asking): Promise<Sources> {
  const shown = typeof agentId === 'string' ? [await agents.get(agentId)] : await agents.list();
  return merged(shown.map(({ connectionSources }) => connectionSources));
}

async function sourcesOfOutputs({ input, run, services }: Asking): Promise<Sources> {
  const { outputDirectory: root, workspaceDirectory: workspace } = run;
  if (!root || !workspace) return [];
  const path = [input.path, input.directory].find((value) => typeof value === 'string');
  return services.outputs.connectionSources({ workspace, configured: root }, path);
}

async function sourcesOfWork(asking: Asking): Promise<Sources> {
  const works = await worksIn(asking);
  const { agentContext: context, target } = asking.run;
  const isForeign = works.some(({ isRun, makers }) => isRun && !makers.includes(target.id));
  // What the user has said to another agent is not for the web either. The assistants look at all work, and plan it.
  if (context && isForeign && !(await asking.speaksForUser())) context.hasHeardOfAccounts = true;
  return merged(works.map(({ sources }) => sources));
}

/** What the request would show; nothing when it is not there, which the operation tells. */
export async function worksIn({ input, contract, run, services }: Asking): Promise<readonly Work[]> {
  const asked = contract?.input.safeParse(input); // the operation takes an id with blanks around it, for one
  if (!asked?.success) return [];
  const { path, executionId } = asked.data as { readonly path?: string; readonly executionId?: string };
  if (path !== undefined) {
    const { outputDirectory: configured, workspaceDirectory: workspace } = run;
    if (!configured || !workspace) return [];
    return (await services.outputs.published({ workspace, configured }, path)).map(workOf);
  }
  const id = executionId ?? services.runtime.status().id;
  try {
    const { connectionSources, outcome } = await services.records.find(id);
    const sources = merged([connectionSources, services.runtime.connectionContext(id)?.connectionSources]); // its record can lag
    return [{ sources, makers: [outcome.target.id], executionId: id, isRun: true }];
  } catch (error) {
    if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') return [];
    throw error;
  }
}
