import type { SessionItemSchema, SessionListPageSchema, SessionListSchema } from '../../contracts/sessions.js';
import { cutText } from '../../kernel/text.js';
import { type Conversation, type ConversationSearch, comparable, UNTITLED } from './conversation-search.js';
import { sessionFiles } from './session-files.js';
import type { SessionEntry, SessionIndex } from './session-index.js';
import { readSnapshot } from './snapshots.js';
import { type AgentFolder, compare, type Turn } from './turns.js';
import { visibleTexts } from './visible-conversation.js';

const PAGE_ITEMS = 5;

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
  const end = offset + PAGE_ITEMS;
  const found: { readonly conversation: Listed; readonly match: Turn | null }[] = [];
  for (const conversation of await conversationsOf(agent, index, turns, trash)) {
    if (found.length > end) break; // one more than the page holds tells that another page follows
    const match = wanted === '' ? null : await search.find(agent, conversation, wanted);
    if (match !== undefined) found.push({ conversation, match });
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
  const bySession = new Map<string, Turn[]>(entries.map(({ id }) => [id, []]));
  for (const turn of turns) bySession.get(turn.sessionId)?.push(turn);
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
    .sort((left, right) => compare(right.at, left.at) || compare(left.sessionId, right.sessionId));
}

async function itemOf(agent: AgentFolder, conversation: Listed, match: Turn | null): Promise<SessionItemSchema> {
  const { entry, at, turns } = conversation;
  const promptOf = async (turn: Turn | undefined) =>
    (turn && (await readSnapshot(agent.directory, turn.executionId))?.prompt) ?? '';
  const first = await promptOf(turns[0]);
  const latest = await promptOf(match ?? turns.at(-1));
  const said =
    first.trim() && latest
      ? ''
      : (await visibleTexts(agent.directory, conversation)).map(({ text }) => text).join('\n');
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
