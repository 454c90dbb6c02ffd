import { type AgentRecordSchema, SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import type { GuidanceGroupSchema } from '../../contracts/agents/guidance.js';
import { parseGuidance } from '../../contracts/agents/guidance-document.js';
import { jsonBytes } from '../../contracts/request.js';
import { builtinPrompts } from '../built-in-texts.js';

const MAX_TASK_BYTES = 2_400;
const MAX_PURPOSE_CHARACTERS = 160;
const icon = 'message-square';

/** The prompt examples of an agent that has no file of them. */
export const defaultGuidance = (agent: AgentRecordSchema): GuidanceGroupSchema[] =>
  agent.ownership === 'system' && SYSTEM_AGENT_IDS.some((id) => id === agent.id)
    ? parseGuidance(builtinPrompts(agent.id))
    : guidanceFrom(agent);

function guidanceFrom({ name, purpose, defaultTask }: AgentRecordSchema): GuidanceGroupSchema[] {
  const items: GuidanceGroupSchema['items'] = [];
  const task = defaultTask.trim();
  if (task) {
    const isShort = jsonBytes(task) <= MAX_TASK_BYTES;
    const prompt = isShort ? task : `Carry out the saved task for ${name} using its complete instructions.`;
    items.push({ id: 'saved-task', title: `Run the saved task for ${name}`, prompt, icon });
  }
  const about = purpose.trim();
  if (about) {
    const question = `Help me get started with ${name}. Given this purpose, what inputs do you need and what can you deliver?`;
    const prompt = `${question}\n\n${excerpt(about)}`;
    items.push({ id: 'capabilities', title: `Plan work with ${name}`, prompt, icon });
  }
  return items.length > 0 ? [{ title: `Work with ${name}`, icon, items }] : [];
}

function excerpt(text: string): string {
  const characters = [...text];
  if (characters.length <= MAX_PURPOSE_CHARACTERS) return text;
  return `${characters.slice(0, MAX_PURPOSE_CHARACTERS).join('')}…`;
}
