import { homedir } from 'node:os';
import { dirname, isAbsolute, resolve } from 'node:path';
import type { ToolEvidenceSchema } from '../../contracts/executions/tool-evidence.js';
import { speakOf, usersWordsIn, withoutLinesOf } from '../../contracts/executions/users-words.js';
import { offeredLinesIn } from '../../executions/service.js';
import { canonicalPath, isInside } from '../../kernel/canonical-path.js';
import { remembered } from '../../kernel/remembered.js';
import type { Asking, AskingRun } from './asking.js';

/** How many of the agent's latest executions are looked through for turns of the same conversation. */
const MAX_EXECUTIONS = 50;

/** A turn of the conversation in which an agent asks for something. */
interface Turn {
  /** What the user has said in it: the message that began it, and what was added while it ran. */
  readonly messages: readonly string[];
  readonly tools: readonly ToolEvidenceSchema[];
}

/**
 * What the user has said to the agent in this conversation. Texts that agents have put down for the user to send, such as
 * prompt examples, are nobody's word.
 */
export async function wordsOfUser(asking: Asking): Promise<string> {
  const turns = await turnsOf(asking);
  const messages = turns.flatMap((turn) => turn.messages);
  return messages.filter((message) => message !== '').join('\n');
}

/**
 * What of these the user has not written, letter by letter. What stands below the first paragraph of a message can be pasted,
 * and be the words of somebody else.
 */
export async function unwrittenOf(asking: Asking, things: readonly string[]): Promise<string[]> {
  const messages = (await turnsOf(asking)).flatMap((turn) => turn.messages);
  // One that begins with a blank line had nothing above it but what an agent has offered.
  const words = messages.map((message) => message.split(/(?:^|\n)\s*\n/, 1)).join('\n');
  const areWritten = await Promise.all(things.map((thing) => isWritten(words, thing)));
  return things.filter((_, index) => !areWritten[index]);
}

/** Words that most requests hold, so they call for no agent. */
const common = /^(?:agents?|assistants?|代理|助手)$/i;

/** "My notes" are not the agent "Notes". A package is named by its whole source: there is one for every word. */
async function isWritten(words: string, thing: string): Promise<boolean> {
  if (!isAbsolute(thing)) {
    const name = thing.replace(/^npm:(?=@)|^git:(?:https:\/\/)?|\.git$/g, '');
    const isWord = words.split(/[^\p{L}\p{N}-]+/u).includes(name); // "QA" as well
    return words.includes(name) && (isWord || speakOf(words, name)) && !common.test(name);
  }
  for (let folder = resolve(thing); dirname(folder) !== folder; folder = dirname(folder)) {
    if (!spellingsOf(folder).some((spelling) => speakOf(words, spelling))) continue;
    return isInside(await canonicalPath(folder), await canonicalPath(thing)); // a link in it can lead anywhere
  }
  return false;
}

const spellingsOf = (path: string): string[] =>
  isInside(homedir(), path) ? [path, `~${path.slice(homedir().length)}`] : [path];

/** Whether the agent was made in this conversation. */
export async function isMadeHere(asking: Asking, agentId: string): Promise<boolean> {
  const tools = (await turnsOf(asking)).flatMap((turn) => turn.tools);
  return tools.some(
    ({ operation, effect }) =>
      operation === 'agents.create' && effect?.kind === 'agent-saved' && effect.agentId === agentId,
  );
}

const turnsOf = remembered(async (asking: Asking): Promise<readonly Turn[]> => {
  const { context, run, services } = asking;
  const { agents, guidance } = services;
  const added = run.addedWords.map(usersWordsIn);
  const offered =
    added.length > 0 ? await offeredLinesIn(added.join('\n'), await agents.get(run.target.id), guidance) : [];

  const now = [wordsIn(context), ...added.map((words) => withoutLinesOf(words, offered))];
  return [
    { messages: now, tools: run.tools },
    ...(await earlierTurnsOf(asking)),
    { messages: [context.plannedWords ?? ''], tools: [] },
  ];
});

const wordsIn = ({ actsForUser, usersWords = '', offeredLines = [] }: Asking['context']): string =>
  actsForUser ? withoutLinesOf(usersWords, offeredLines) : '';

/** Reading fifty earlier executions takes a second. They have ended, so once is enough for a run. */
const earlierTurns = new WeakMap<AskingRun, Promise<readonly Turn[]>>();

function earlierTurnsOf(asking: Asking): Promise<readonly Turn[]> {
  const { run } = asking;
  const turns = earlierTurns.get(run) ?? readEarlierTurns(asking);
  earlierTurns.set(run, turns);
  turns.catch(() => earlierTurns.delete(run)); // the workspace may come back
  return turns;
}

async function readEarlierTurns(asking: Asking): Promise<readonly Turn[]> {
  const { records } = asking.services;
  const turns = (await executionsOf(asking)).map(async ({ id }): Promise<Turn[]> => {
    const [snapshot, record] = await Promise.all([records.readSnapshot(id), records.find(id).catch(() => undefined)]);
    return snapshot ? [{ messages: [wordsIn(snapshot.context)], tools: record?.tools ?? [] }] : [];
  });
  return (await Promise.all(turns)).flat();
}

/** The earlier executions in the same conversation. */
async function executionsOf({ context, run, services }: Asking) {
  const found = [];
  for (let offset: number | null = 0; offset !== null && offset < MAX_EXECUTIONS; ) {
    const page = await services.records.list({ agentId: run.target.id, offset });
    found.push(...page.executions);
    offset = page.nextOffset;
  }
  return found.filter(({ id, sessionId }) => id !== run.id && sessionId === context.sessionId);
}
