import { dirname } from 'node:path';
import { runsPrograms } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import { isAmong } from '../../contracts/catalogue.js';
import type { ScheduleSchema } from '../../contracts/schedules/schedule.js';
import { remembered } from '../../kernel/remembered.js';
import type { Asking, AskingRun } from './asking.js';
import type { Wish } from './consent.js';
import { foreignLogIn } from './named-files.js';
import { newPowersIn, type Powers } from './new-powers.js';
import { isMadeHere, unwrittenOf } from './said.js';

/** Nobody needs to be asked, the user is asked for this, or not even they can allow it here. */
type Verdict = 'free' | Wish | { readonly refuse: string };
export type Judge = (asking: Asking) => Verdict | Promise<Verdict>;

/** Why the request is refused; undefined when the user allows it, or need not be asked. */
export async function refusalByUser(asking: Asking, judge: Judge): Promise<string | undefined> {
  const wish = await judge(asking);
  if (wish === 'free') return undefined;
  if ('refuse' in wish) return wish.refuse;
  const refusal = await asking.services.consent.refusalOf(asking, wish, await knownTexts(asking));
  if (refusal !== undefined) return refusal;
  // Meanwhile, agents can change what the question was about.
  const isStill = JSON.stringify(await judge(asking)) === JSON.stringify(wish);
  if (!isStill) return 'This is no longer what the user was asked about. Ask for it again.';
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

/** What "Create agent" gives an agent, and what it tells one that can run programs. */
export async function newAbilities(asking: Asking): Promise<Verdict> {
  const { contract, input, operation, run } = asking;
  const isSuggestion = operation === 'agents.improvements.evolve' && !input.autoApply;
  if (isSuggestion || isAmong(operation, harmless)) return 'free';
  const instructions = await instructionsIn(asking);
  const { agent, texts } = instructions;
  if (operation === 'agents.update' && agent?.ownership === 'system') return 'free'; // refused in any case
  const powers = await newPowersIn(asking);
  if (powers.hasNewSkills) return { refuse: SKILLS };
  const isShown = !contract?.replacesAgent && !isAmong(operation, unshown);
  const isTold = !!agent && agent.id !== run.target.id && runsPrograms(agent) && (texts.length > 0 || !isShown);
  const wishFor = isTold || powers.programs.length > 0 ? newPrograms : newFiles;
  const verdict = await wishFor(asking, { ...instructions, ...powers, isTold });
  return isShown || verdict === 'free' ? verdict : { refuse: UNSHOWN };
}

/** `isTold` when the agent can run programs already, and another one tells it something. */
type Change = Instructions & Powers & { readonly isTold: boolean };

/** The user sees the programs, and all that the agent would run them for. */
async function newPrograms(asking: Asking, change: Change): Promise<Verdict> {
  const { agent, texts, times, programs, files, isTold } = change;
  const needs = [...programs, ...files];
  if (!agent) return { kind: 'programs', name: String(asking.input.name), needs, times, instructions: texts };
  const isMade = await isMadeHere(asking, agent.id);
  if (isMade && needs.length === 0 && isEquipped(asking, agent)) return 'free';
  const wish = { kind: 'programs', name: agent.name, needsName: isTold && !isMade, needs, times } as const;
  if (runsPrograms(agent)) return { ...wish, texts };
  // From now on, it would run programs also for what it was told before, and for what agents have planned for it.
  const told = [...texts, ...(await textsOf(asking, agent))];
  const tasks = (await asking.services.schedules.plannedFor(agent.id)).map(({ prompt }) => prompt);
  return isMade ? { ...wish, texts: tasks, instructions: told } : { ...wish, texts: [...tasks, ...told] };
}

/** New agents that a run has given their programs: by their ids, or by the names that they are made with. */
const equippedBy = remembered((_run: AskingRun) => new Set<unknown>());

/** The yes that gives a new agent its programs counts for what the same run tells it, which no dialog could hold. */
function isEquipped({ contract, run }: Asking, { id, name }: AgentRecordSchema): boolean {
  const equipped = equippedBy(run);
  if (contract?.changes !== 'texts' || !(equipped.has(id) || equipped.has(name))) return false;
  equipped.add(id); // from now on it can have another name
  return true;
}

/** Paths that the agent may read from now on. */
function newFiles({ input }: Asking, { agent, files }: Change): Verdict {
  return files.length > 0 ? { kind: 'files', name: agent?.name ?? String(input.name), needs: files } : 'free';
}

/** All that it is told, also as the paths of files and skills, which can name nothing that is there. */
async function textsOf({ services }: Asking, agent: AgentRecordSchema): Promise<string[]> {
  const { config, resources } = (await services.improvements.read(agent.id)).state;
  const paths = [...agent.inputs, ...(agent.resourceSelection?.disabledSkills ?? [])];
  return textsIn([config, ...paths, ...resources.values()]).filter((text) => text !== agent.name);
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
export async function handedRequest(asking: Asking): Promise<Verdict> {
  const { input, run } = asking;
  if (run.target.id !== ASSISTANT_ID) return 'free'; // nobody else hands anything over, as the operation says
  const agent = await agentOf(asking, input.targetId);
  if (!agent || (await mayTakeOver(asking, agent))) return 'free';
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
export function movedFolders({ input: { workspaceDirectory, outputDirectory } }: Asking): Verdict {
  const folders = [workspaceDirectory, outputDirectory].flatMap((folder) => String(folder ?? '').trim() || []);
  return folders.length > 0 ? { kind: 'writing', name: '', needs: folders } : 'free';
}

/** Shells run some files. */
export const exportedAgent = ({ input }: Asking): Wish => ({ kind: 'writing', name: '', needs: [String(input.path)] });

/** Logs lie together, so the user is asked about their folder at once, unless it is the whole workspace. */
export async function readLog(asking: Asking): Promise<Verdict> {
  const log = await foreignLogIn(asking);
  if (log === undefined) return 'free';
  const folder = dirname(log);
  const needs = [folder === asking.run.workspaceDirectory ? log : folder];
  return (await unwrittenOf(asking, needs)).length > 0
    ? { kind: 'files', name: asking.run.target.name, needs }
    : 'free';
}

/** An address can carry along what the agent has read. */
export function readPage({ input, run }: Asking): Verdict {
  const source = String(input.source);
  const isAddress = URL.canParse(source) && /^https?:$/.test(new URL(source).protocol); // which skips what nobody sees
  const isPage = isAddress && !String(input.content ?? '').trim();
  return isPage ? { kind: 'files', name: run.target.name, needs: [source] } : 'free';
}

/** A trial runs what the skill says, with its sign-in. */
export async function triedSkill({ input, services }: Asking): Promise<Verdict> {
  const skill = await services.library.inspect(String(input.id)).catch(() => undefined);
  if (!skill) return 'free';
  const { name, description, source } = skill.latest;
  return { kind: 'programs', name, needsName: true, needs: [], texts: [source, description, ...textsIn(input)] };
}

export async function deletedAgent(asking: Asking): Promise<Verdict> {
  const agent = await agentOf(asking, asking.input.agentId);
  if (!agent || agent.ownership === 'system') return 'free'; // refused in any case
  return { kind: 'deletion', name: agent.name, needsName: true, needs: [], texts: [agent.directory] };
}

/** An agent changes and takes back what it has planned itself. Of all else, the user is asked. */
export async function changedSchedule(asking: Asking): Promise<Verdict> {
  const isDeletion = asking.operation === 'schedules.delete';
  const work = isDeletion ? 'free' : await newAbilities(asking);
  const { agentId, schedule } = (await scheduleOf(asking)) ?? {};
  if (work !== 'free' || !schedule || agentId === asking.run.target.id) return work;
  const wish = { name: schedule.name, needsName: true, needs: [] } as const;
  if (isDeletion) return { ...wish, kind: 'deletion', texts: [schedule.prompt] };
  return { ...wish, kind: 'change', texts: textsIn(asking.input), times: timesOf(asking.input) };
}

const timesOf = ({ firstRunAt, recurrence = 'interval', intervalMinutes = 0 }: Partial<ScheduleSchema>) =>
  firstRunAt ? { firstRunAt, recurrence, intervalMinutes } : undefined;
