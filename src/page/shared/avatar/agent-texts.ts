import type { AgentDirectoryRow } from '../agent-directory.js';
import type { ChatTarget } from '../chat-target.js';
import { phrase, t } from '../language/translate.js';
import { isSystemAgent } from './agent-avatar.js';

/** What the window calls the agent whose stored name is Chinese. */
const names = new Map([['每日網路巡檢', phrase('Daily network check')]]);

/** What the user calls the agent: only system agents have names in two languages. */
export const agentName = (agent: Pick<ChatTarget, 'name' | 'kind' | 'ownership'>): string =>
  isSystemAgent(agent) ? t(names.get(agent.name) ?? agent.name) : agent.name;

/** The last characters of an id, which tell agents of the same name apart. */
export const shortId = (id: string): string => id.slice(-8);

/** What a list to choose from calls the agent, so that nobody takes another one of the same name. */
export function nameAmong(agents: readonly AgentDirectoryRow[], agent: AgentDirectoryRow): string {
  const name = agentName(agent);
  const isShared = agents.some((other) => other.id !== agent.id && agentName(other) === name);
  return isShared ? `${name} · ${shortId(agent.id)}` : name;
}

/** What the agent is for. Without a purpose and a saved task, the text is the application's own. */
export function agentTask(agent: AgentDirectoryRow): string {
  const isOwn = !isSystemAgent(agent) && (agent.description || agent.defaultTask);
  return isOwn ? agent.task : t(agent.task);
}
