import { accountsOf, findAdvantage } from '../../agents/service.js';
import type { Changed } from '../../contracts/operation.js';
import type { Asking } from './asking.js';
import { sourcesOfRun, worksIn } from './sources.js';

type Answer = string | undefined;

/**
 * Why the agent must not change this; undefined when it may. One rule stands behind all of them: what an agent plans, starts or
 * changes for others has the rights of both at most. Whoever misleads it by a text that it reads gains nothing by a detour.
 */
const refusalsOf: { readonly [Kind in Changed]: (asking: Asking) => Answer | Promise<Answer> } = {
  own: () => undefined,
  shared: () => undefined,
  texts: (asking) => refuseAdvantage(asking, asking.changedAgent),
  agent: (asking) => refuseAdvantage(asking, asking.changedAgent),
  work: (asking) => refuseAdvantage(asking, asking.changedAgent),
  request: () => undefined, // its user is asked
  task: async (asking) => ((await asking.speaksForUser()) ? undefined : refuseAdvantage(asking, asking.changedAgent)),
  async schedule(asking) {
    const { input, operation, run, services } = asking;
    const found = await services.schedules.ownersOf(String(input.scheduleId)).catch(() => undefined);
    if (!found) return undefined; // nobody has anything to lose, and the operation says what is wrong
    const { schedule, agentId: planner } = found;
    if (schedule.agentId !== run.target.id && planner !== run.target.id) return SCHEDULE;
    const sets = operation === 'schedules.update' || (operation === 'schedules.control' && input.action === 'resume');
    if (!sets) return undefined;
    return (await refuseAdvantage(asking, schedule.agentId)) ?? refuseAdvantage(asking, input.agentId); // a new one
  },
  async run(asking) {
    const works = await worksIn(asking);
    return works.every(({ makers }) => makers.includes(asking.run.target.id)) ? undefined : RUN;
  },
  async account(asking) {
    const { input, run, services } = asking;
    if (asking.sets('label') && sourcesOfRun(asking).length > 0) return ACCOUNT_NAME; // prompts of all its agents hold it
    if (await asking.speaksForUser()) return undefined;
    const own = await accountsOf(services, run.target.id);
    const pauses = input.enabled === false && asking.setsOnly('id', 'expectedRevision', 'enabled');
    return pauses && own.some(({ connectionId }) => connectionId === input.id) ? undefined : ACCOUNT;
  },
  async user(asking) {
    const namesWorkspace = asking.operation === 'settings.update' && asking.sets('workspaceName');
    if (namesWorkspace && sourcesOfRun(asking).length > 0) return NAME; // every agent reads it
    if (namesWorkspace && asking.setsOnly('workspaceName')) return undefined;
    return (await asking.speaksForUser()) ? undefined : USER;
  },
};

export const refusalOfChange = (asking: Asking): Answer | Promise<Answer> => {
  const changes = asking.contract?.changes;
  return changes && refusalsOf[changes](asking);
};

async function refuseAdvantage({ run, services }: Asking, agentId: unknown): Promise<Answer> {
  if (typeof agentId !== 'string') return undefined;
  const advantage = await findAdvantage(services, agentId, run.target.id);
  return (
    advantage &&
    `That Agent has ${advantage}, which you lack, so you neither change it nor plan work for it. The user does so in the application, or asks that Agent itself: the primary assistant can hand the request over with agents.handoff.`
  );
}

const SCHEDULE =
  'This schedule belongs to the user or to another Agent. The user changes it in the application, or asks the Agent whose task it is.';
const ACCOUNT =
  'An Agent pauses an account that it may use, and nothing more. The user changes accounts in Connections, or asks the primary assistant for it.';
const ACCOUNT_NAME = 'This run has seen data of connected accounts, so the user names accounts, in Connections.';
const NAME = 'This run has seen data of connected accounts, so the user names the workspace, in Configuration.';
const RUN = 'You end only work of your own. The user stops other Agents in the application or from the command line.';
const USER =
  'This is set up by the user for all Agents, in Configuration, in Resources or from the command line. The primary assistant does it when its user asks for it.';
