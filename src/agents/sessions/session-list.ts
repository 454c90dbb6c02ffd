import type { SessionItemSchema, SessionListPageSchema, SessionListSchema } from '../../contracts/agents/sessions.js';
import { requestIn } from '../../contracts/executions/users-words.js';
import type { AgentFolder } from '../../formats/execution-files.js';
import { readSnapshot } from '../../formats/execution-snapshot.js';
import { compareTexts } from '../../kernel/collation.js';
import { groupBy } from '../../kernel/group.js';
import { cutText } from '../../kernel/text.js';
import { type Conversation, type ConversationSearch, comparable, UNTITLED } from './conversation-search.js';
import { sessionFiles } from './session-files.js';
import type { SessionEntry, SessionIndex } from './session-index.js';
import type { Turn } from './turns.js';
import { saidIn } from './visible-conversation.js';

const PAGE_ITEMS = 5;
const READ_AT_ONCE = 32;

interface Listed extends Conversation {
  readonly entry: SessionEntry;
  readonly at: string;
}

/** One page of an agent's conversations, the latest first. Only those on the page are looked at closely. */
export async function sessionPage(
  agent: AgentFolder,
  index: SessionIndex,
  turns: readonly Turn[],
  search: ConversationSearch,
  { query, offset, trash }: Omit<SessionListSchema, 'agentId'>,
): Promise<SessionListPageSchema> {
  const wanted = comparable(query).trim();
  const matchOf = async (conversation: Listed) =>
    wanted === '' ? null : await search.find(agent, conversation, wanted);
  const end = offset + PAGE_ITEMS;
  const found: { readonly conversation: Listed; readonly match: Turn | null }[] = [];
  const all = await conversationsOf(agent, index, turns, trash);
  // One more than the page holds tells that another page follows.
  for (let start = 0; start < all.length && found.length <= end; start += READ_AT_ONCE) {
    const some = all.slice(start, start + READ_AT_ONCE).map(async (conversation) => {
      const match = await matchOf(conversation);
      return match === undefined ? [] : { conversation, match };
    });
    found.push(...(await Promise.all(some)).flat());
  }
  const items = found.slice(offset, end).map(({ conversation, match }) => itemOf(agent, conversation, match));
  return { items: await Promise.all(items), nextOffset: found.length > end ? end : null };
}

async function conversationsOf(
  { directory }: AgentFolder,
  { entries }: SessionIndex,
  turns: readonly Turn[],
  trash: boolean,
): Promise<Listed[]> {
  const files = await sessionFiles(directory);
  const bySession = groupBy(turns, ({ sessionId }) => sessionId);
  return entries
    .filter(({ purged, trashedAt }) => !purged && (trashedAt !== null) === trash)
    .filter((entry) => trash || entry.protected || !entry.scope.startsWith('schedule:'))
    .map((entry) => {
      const { id, title, touchedAt } = entry;
      const own = bySession.get(id) ?? [];
      const [path, second] = files.get(id) ?? [];
      const at = own.at(-1)?.at ?? touchedAt;
      return { entry, sessionId: id, title, at, turns: own, path: second ? undefined : path };
    })
    .sort((left, right) => compareTexts(right.at, left.at) || compareTexts(left.sessionId, right.sessionId));
}

async function itemOf(agent: AgentFolder, conversation: Listed, match: Turn | null): Promise<SessionItemSchema> {
  const { entry, at, turns } = conversation;
  const promptOf = async (turn: Turn | undefined) => {
    const prompt = (turn && (await readSnapshot(agent.directory, turn.executionId))?.prompt) ?? '';
    return requestIn(prompt) ?? prompt; // all that were handed over begin alike
  };
  const shown = match ?? turns.at(-1);
  const first = await promptOf(turns[0]);
  const latest = shown === turns[0] ? first : await promptOf(shown);
  const said =
    first.trim() && latest ? '' : (await saidIn(agent.directory, conversation)).map(({ text }) => text).join('\n');
  const [title = UNTITLED] = (first.trim() || said.trim()).split('\n').filter((line) => line.trim());
  return {
    id: entry.id,
    title: entry.title || cutText(title.trim(), { units: 100 }),
    preview: cutText(latest || said, { units: 180 }),
    at,
    origin: entry.scope,
    status: turns.at(-1)?.status ?? (said ? '' : 'empty'),
    trashed: entry.trashedAt !== null,
  };
}
