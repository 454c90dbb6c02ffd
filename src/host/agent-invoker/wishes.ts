import { runsPrograms } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import { isAmong, type OperationId } from '../../contracts/catalogue.js';
import type { ScheduleSchema } from '../../contracts/schedules/schedule.js';
import { remembered } from '../../kernel/remembered.js';
import type { Asking, AskingRun } from './asking.js';
import type { Wish } from './consent.js';
import { foreignLogIn } from './named-files.js';
import { newPowersIn } from './new-powers.js';
import { isMadeHere, unwrittenOf } from './said.js';

type Answer = string | undefined;
/** A text is a refusal: not even the user can allow it here. */
type Wishing = (asking: Asking) => Wish | Answer | Promise<Wish | Answer>;

/** What agents can do for their user, though whatever they read may have misled them. */
const wishes: ReadonlyMap<string, Wishing> = new Map<OperationId, Wishing>([
  ['agents.handoff', handedRequest],
  ['settings.update', movedFolders],
  ['syslog.analyze', readLog],
]);

/** The same for the agent that creates agents, which has the authority of its user in all else. */
const administered: ReadonlyMap<string, Wishing> = new Map<OperationId, Wishing>([
  ['agents.delete', deletedAgent],
  ['agents.export', ({ input }) => ({ kind: 'writing', name: '', needs: [String(input.path)] })], // shells run some files
  ['schedules.delete', changedSchedule],
  ['schedules.update', changedSchedule],
  ['skills.library.import', readPage],
  ['skills.library.test', triedSkill],
]);

/** Why the user does not allow what the request asks for; undefined when they do, or need not be asked. */
export async function refusalByUser(asking: Asking, administers: boolean): Promise<Answer> {
  const { operation, services } = asking;
  const wishing = wishes.get(operation) ?? (administers ? (administered.get(operation) ?? newAbilities) : undefined);
  const wish = await wishing?.(asking);
  if (typeof wish !== 'object') return wish;
  const refusal = await services.consent.refusalOf(asking, wish, await knownTexts(asking));
  // Meanwhile, agents can change what the question was about.
  const isStill = refusal === undefined && JSON.stringify(await wishing?.(asking)) === JSON.stringify(wish);
  if (!isStill) return refusal ?? 'This is no longer what the user was asked about. Ask for it again.';
  if (wish.instructions) equippedBy(asking.run).add(asking.changedAgent ?? wish.name);
  return undefined;
}

/** Texts of the request that the user has written or has allowed the agent before. They can be longer than any dialog. */
async function knownTexts(asking: Asking): Promise<readonly unknown[]> {
  const { changedAgent, contract, run } = asking;
  if (contract?.changes === 'request') return isOwnRequest(asking) ? [run.prompt] : [];
  if (contract?.changes === 'work') return [(await agentOf(asking, changedAgent))?.defaultTask];
  const { agentId: planner, schedule } = (contract?.changes === 'schedule' && (await scheduleOf(asking))) || {};
  return planner === undefined ? [schedule?.prompt] : [];
}

/** New agents that a run has given their programs: by their ids, or by the names that they are made with. */
const equippedBy = remembered((_run: AskingRun) => new Set<unknown>());

/** Programs and files that an agent gets, and whatever one that can run programs is to go by. */
async function newAbilities(asking: Asking): Promise<Wish | Answer> {
  const { contract, input, operation, run, services } = asking;
  const isSuggestion = operation === 'agents.improvements.evolve' && !input.autoApply;
  if (isSuggestion || isAmong(operation, harmless)) return undefined;
  const isUnshown = contract?.replacesAgent || isAmong(operation, unshown);
  const { agent, texts, times } = await instructionsIn(asking);
  if (operation === 'agents.update' && agent?.ownership === 'system') return undefined; // refused in any case
  const { programs, files, hasNewSkills } = await newPowersIn(asking);
  if (hasNewSkills) return SKILLS;
  const isInstructed = !!agent && agent.id !== run.target.id && runsPrograms(agent) && (isUnshown || texts.length > 0);
  const runs = isInstructed || programs.length > 0;
  if (!runs && files.length === 0) return undefined;
  const isMade = !!agent && (await isMadeHere(asking, agent.id));
  const isTold = contract?.changes === 'texts' && programs.length === 0 && files.length === 0;
  // The yes that gives a new agent its programs counts for what the same run tells it, which no dialog could hold.
  const equipped = equippedBy(run);
  if (isTold && isMade && (equipped.has(agent.id) || equipped.has(agent.name))) {
    equipped.add(agent.id); // from now on it can have another name
    return undefined;
  }
  if (isUnshown) return UNSHOWN;
  const name = agent?.name ?? String(input.name);
  const needs = [...programs, ...files];
  if (!runs) return { kind: 'files', name, needs };
  const isFirst = !!agent && !runsPrograms(agent); // anybody can have written what it goes by already
  const told = [...texts, ...(isFirst ? await textsOf(asking, agent) : [])];
  // What agents have planned for it is shown whole, like each task: from now on, it would run programs for that as well.
  const tasks = isFirst ? (await services.schedules.plannedFor(agent.id)).map(({ prompt }) => prompt) : [];
  const isNew = !agent || (isMade && isFirst);
  const wish: Wish = { kind: 'programs', name, needsName: isInstructed && !isMade, needs, times };
  return isNew ? { ...wish, texts: tasks, instructions: told } : { ...wish, texts: [...tasks, ...told] };
}

async function textsOf({ services }: Asking, { id, name }: AgentRecordSchema): Promise<string[]> {
  const { config, resources } = (await services.improvements.read(id)).state;
  return textsIn([config, ...resources.values()]).filter((text) => text !== name);
}

/** Nothing comes of a suggestion until the user has looked at it, and what is taken away can be had again. */
const harmless = ['agents.improvements.prepare', 'resources.remove', 'resources.discard'] as const;
/** Like the operations that bring another version of an agent, these do not say what that holds. */
const unshown = [
  'agents.import',
  'agents.improvements.trial',
  'resources.begin',
  'resources.chunk',
  'resources.commit',
] as const;
const UNSHOWN =
  'The user has to see what an Agent that can run programs goes by, and this request does not show it. Import an Agent without its powers, and give them with agents.update. Suggest all else with agents.improvements.prepare: the user reads, applies and tries it under Improve.';

const SKILLS =
  'No dialog shows a skill whole. So the user alone selects skills of the library for an Agent that can run programs, in Agent Settings. Leave them out here, and say which it needs.';

interface Instructions {
  readonly agent?: AgentRecordSchema | undefined;
  readonly texts: readonly string[];
  readonly times?: Wish['times'];
}

/** What the agent that the request names, or makes, would go by. */
async function instructionsIn(asking: Asking): Promise<Instructions> {
  const { changedAgent, contract, input, operation } = asking;
  if (operation === 'schedules.control') {
    const { schedule } = (input.action === 'resume' && (await scheduleOf(asking))) || {};
    if (!schedule) return { texts: [] };
    return { agent: await agentOf(asking, schedule.agentId), texts: [schedule.prompt], times: timesOf(schedule) };
  }
  const texts = textsIn({ ...input, name: undefined }); // no agent is told that of its task, and its own stands above
  if (changedAgent === undefined) return { texts };
  const [agent, times] = [await agentOf(asking, changedAgent), timesOf(input)];
  if (contract?.changes === 'work') return { agent, texts: texts.length ? texts : [agent?.defaultTask ?? ''], times };
  return { agent, texts: contract?.changes === 'texts' || contract?.changes === 'schedule' ? texts : [], times };
}

/** The operation says who is missing. */
const agentOf = ({ services }: Asking, id: unknown) => services.agents.get(String(id)).catch(() => undefined);
const scheduleOf = ({ input, services }: Asking) =>
  services.schedules.ownersOf(String(input.scheduleId)).catch(() => undefined);

/** Ids, places, times and choices tell an agent nothing. All else may, whatever the request. */
export const mute =
  /^(?:id|\w+Ids?|expected\w+|target|intent|tier|activationScope|firstRunAt|recurrence|timeZone|outputFolder|collectionMode|action|coding|inputs|review|tools|plugins|skills|ontologyAccess|bundledSkills)$/;

function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return value.trim() ? [value] : [];
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([key, entry]) => (mute.test(key) ? [] : textsIn(entry)));
}

/** Who takes over goes by the user's request and by what the assistant adds to it. */
async function handedRequest(asking: Asking): Promise<Wish | undefined> {
  const { input, run } = asking;
  if (run.target.id !== ASSISTANT_ID) return undefined; // nobody else hands anything over, as the operation says
  const agent = await agentOf(asking, input.targetId);
  if (!agent || (await mayTakeOver(asking, agent))) return undefined;
  const texts = [run.prompt, ...textsIn(input.context)];
  return { kind: 'programs', name: agent.name, needsName: true, needs: [], texts };
}

/** Whether the user has written the whole request, and not just sent what an agent has offered. */
const isOwnRequest = ({ context, run }: Asking): boolean =>
  run.prompt === context.usersWords && !context.offeredLines?.length;

/** What is longer can be pasted, and hold the words of somebody else. */
const MAX_OWN_CHARS = 300;

/** A short request goes to the agent that the user calls by its name, when they have written all of it themselves. */
async function mayTakeOver(asking: Asking, agent: AgentRecordSchema): Promise<boolean> {
  const { input, run } = asking;
  const isShort = run.prompt.length <= MAX_OWN_CHARS && !run.prompt.includes('\n') && !input.context;
  const isOwn = isShort && isOwnRequest(asking);
  return !runsPrograms(agent) || (isOwn && (await unwrittenOf(asking, [agent.name])).length === 0);
}

/** Whether an agent may take over that the assistant has not chosen itself. About the one that it names, the user was asked. */
export async function mayGiveWork(asking: Asking, agentId: string): Promise<boolean> {
  return agentId === asking.input.targetId || mayTakeOver(asking, await asking.services.agents.get(agentId));
}

/** Agents would write among the files that are there. */
function movedFolders({ input: { workspaceDirectory, outputDirectory } }: Asking): Wish | undefined {
  const folders = [workspaceDirectory, outputDirectory].flatMap((folder) => String(folder ?? '').trim() || []);
  return folders.length > 0 ? { kind: 'writing', name: '', needs: folders } : undefined;
}

/** Whoever names a folder has named the logs in it. */
async function readLog(asking: Asking): Promise<Wish | undefined> {
  const path = await foreignLogIn(asking);
  if (path === undefined || (await unwrittenOf(asking, [path])).length === 0) return undefined;
  return { kind: 'files', name: asking.run.target.name, needs: [path] };
}

/** An address can carry along what the agent has read. */
function readPage({ input, run }: Asking): Wish | undefined {
  const source = String(input.source);
  const isAddress = URL.canParse(source) && /^https?:$/.test(new URL(source).protocol); // which skips what nobody sees
  const isPage = isAddress && !String(input.content ?? '').trim();
  return isPage ? { kind: 'files', name: run.target.name, needs: [source] } : undefined;
}

/** A trial runs what the skill says, with its sign-in. */
async function triedSkill({ input, services }: Asking): Promise<Wish | undefined> {
  const skill = await services.library.inspect(String(input.id)).catch(() => undefined);
  if (!skill) return undefined;
  const { name, description, source } = skill.latest;
  return { kind: 'programs', name, needsName: true, needs: [], texts: [source, description, ...textsIn(input)] };
}

async function deletedAgent(asking: Asking): Promise<Wish | undefined> {
  const agent = await agentOf(asking, asking.input.agentId);
  if (agent?.ownership === 'system') return undefined; // refused in any case
  return agent && { kind: 'deletion', name: agent.name, needsName: true, needs: [], texts: [agent.directory] };
}

/** What it has planned itself, it changes and takes back. */
async function changedSchedule(asking: Asking): Promise<Wish | Answer> {
  const isDeletion = asking.operation === 'schedules.delete';
  const work = isDeletion ? undefined : await newAbilities(asking);
  const { agentId, schedule } = (await scheduleOf(asking)) ?? {};
  if (work || !schedule || agentId === asking.run.target.id) return work;
  const { name, prompt } = schedule;
  return {
    kind: isDeletion ? 'deletion' : 'change',
    name,
    needsName: true,
    needs: [],
    ...(isDeletion ? { texts: [prompt] } : { texts: textsIn(asking.input), times: timesOf(asking.input) }),
  };
}

const timesOf = ({ firstRunAt, recurrence = 'interval', intervalMinutes = 0 }: Partial<ScheduleSchema>) =>
  firstRunAt ? { firstRunAt, recurrence, intervalMinutes } : undefined;
