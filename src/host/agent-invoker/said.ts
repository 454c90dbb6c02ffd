import type { ToolEvidenceSchema } from '../../contracts/executions/tool-evidence.js';
import { agreedTo, callFor, speakOf, usersWordsIn, withoutLinesOf } from '../../contracts/executions/users-words.js';
import { offeredLinesIn } from '../../executions/service.js';
import { remembered } from '../../kernel/remembered.js';
import type { Asking } from './asking.js';

/** How many of the agent's latest executions are looked through for turns of the same conversation. */
const MAX_EXECUTIONS = 50;

/** A turn of the conversation in which an agent asks for something. */
interface Turn {
  /** When it began. */
  readonly at: string;
  /** What the user has said in it. */
  readonly words: string;
  /** What the agent has answered. */
  readonly answer: string;
  readonly tools: readonly ToolEvidenceSchema[];
}

/**
 * What the user has said to the agent in this conversation: a mere "yes" follows on the name. Texts that agents have put down
 * for the user to send, such as prompt examples, are nobody's word. `since` leaves out what was said before.
 */
export async function wordsOfUser(asking: Asking, since?: string): Promise<string> {
  const turns = await turnsOf(asking);
  return turns.flatMap(({ at, words }) => (since === undefined || at > since ? words : [])).join('\n');
}

/** The questions there that the user has said yes to. */
async function agreedByUser(asking: Asking, since = ''): Promise<string> {
  const turns = await turnsOf(asking);
  return turns.map(({ at, words }, index) => (at > since ? agreedTo(words, turns[index + 1]?.answer) : '')).join('\n');
}

/** Both, for names and places here. Nobody sees what an address carries along, or what a package does. */
export const wishesOfUser = async (asking: Asking): Promise<string> =>
  `${await wordsOfUser(asking)}\n${await agreedByUser(asking)}`;

/** Whether the user speaks of something by its name, and has done so since it has that name. */
export async function isNamedByUser(
  asking: Asking,
  { name, createdAt, namedAt = createdAt }: { readonly name: string; readonly createdAt: string; namedAt?: string },
): Promise<boolean> {
  // Whoever makes or renames something can call it by a word that the user has said.
  return callFor(await wordsOfUser(asking, namedAt), name) || speakOf(await agreedByUser(asking, namedAt), name);
}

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
  const { agents, guidance, records } = services;
  const wordsIn = ({ actsForUser, usersWords = '', offeredLines = [] }: typeof context) =>
    actsForUser ? withoutLinesOf(usersWords, offeredLines) : '';
  const added = run.addedWords.map(usersWordsIn).join('\n');
  const offered = added ? await offeredLinesIn(added, await agents.get(run.target.id), guidance) : [];

  const now: Turn = {
    at: new Date(run.startedMs).toISOString(),
    words: [wordsIn(context), withoutLinesOf(added, offered)].join('\n'),
    answer: '',
    tools: run.tools,
  };
  const earlier = (await executionsOf(asking)).map(async ({ id, startedAt }): Promise<Turn[]> => {
    const [snapshot, record] = await Promise.all([records.readSnapshot(id), records.find(id).catch(() => undefined)]);
    const { tools = [], text: answer = '' } = record ?? {};
    return snapshot ? [{ at: startedAt, words: wordsIn(snapshot.context), answer, tools }] : [];
  });
  return [now, ...(await Promise.all(earlier)).flat()];
});

/** The earlier ones of the same conversation. */
async function executionsOf({ context, run, services }: Asking) {
  const found = [];
  for (let offset: number | null = 0; offset !== null && offset < MAX_EXECUTIONS; ) {
    const page = await services.records.list({ agentId: run.target.id, offset });
    found.push(...page.executions);
    offset = page.nextOffset;
  }
  return found.filter(({ id, sessionId }) => id !== run.id && sessionId === context.sessionId);
}
