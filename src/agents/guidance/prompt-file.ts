import { stringify } from 'yaml';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { GuidanceChangeSchema, GuidanceGroupSchema } from '../../contracts/agents/guidance.js';
import { parseGuidance } from '../../contracts/agents/guidance-document.js';
import { invalid } from '../../contracts/agents/refusals.js';
import { atomicFile } from '../../kernel/atomic-file.js';
import { managedPath } from '../../kernel/managed-path.js';
import { textFile } from '../../kernel/text-file.js';
import { defaultGuidance } from './default-guidance.js';

const FILE = 'help/prompts.yaml';
const MAX_BYTES = 64 * 1_024;

/** The prompt examples of an agent: those in its own file, else what can be said without one. */
export async function readPrompts(agent: AgentRecordSchema): Promise<GuidanceGroupSchema[]> {
  const source = await textFile(await managedPath(agent.directory, FILE), MAX_BYTES);
  try {
    return source === null ? defaultGuidance(agent) : parseGuidance(source);
  } catch {
    throw invalid('Invalid help/prompts.yaml. Check categories, icons, unique prompt IDs and content size.');
  }
}

/** Saves what the change makes of all prompt examples of an agent, and gives them as they read from now on. */
export async function changePrompts(
  agent: AgentRecordSchema,
  groups: readonly GuidanceGroupSchema[],
  change: GuidanceChangeSchema,
): Promise<GuidanceGroupSchema[]> {
  const source = yamlOf(withChange(groups, change));
  const saved = parsedAgain(source);
  if (change.action !== 'remove' && titleOf(saved, change.promptId) !== change.category) {
    throw invalid('Choose another category name.'); // it does not survive the writing
  }
  await atomicFile(await managedPath(agent.directory, FILE, true), source);
  return saved;
}

const titleOf = (groups: readonly GuidanceGroupSchema[], promptId: string): string | undefined =>
  groups.find(({ items }) => items.some(({ id }) => id === promptId))?.title;

function withChange(groups: readonly GuidanceGroupSchema[], change: GuidanceChangeSchema): GuidanceGroupSchema[] {
  const { action, promptId } = change;
  const title = titleOf(groups, promptId);
  if ((action === 'add') !== (title === undefined)) throw invalid('Prompt ID does not match the requested change.');
  const without = (group: GuidanceGroupSchema) => ({
    ...group,
    items: group.items.filter(({ id }) => id !== promptId),
  });
  if (action === 'remove') return groups.map(without);

  const { category, title: name, prompt } = change;
  const icon = 'message-square';
  const item = { id: promptId, ...(name && { title: name }), prompt, icon };
  if (title === category) {
    const replaced = (items: GuidanceGroupSchema['items']) => items.map((each) => (each.id === promptId ? item : each));
    return groups.map((group) => ({ ...group, items: replaced(group.items) }));
  }
  const others = groups.map(without);
  return others.some((group) => group.title === category)
    ? others.map((group) => (group.title === category ? { ...group, items: [...group.items, item] } : group))
    : [...others, { title: category, icon, items: [item] }];
}

/** Lines stay whole, so that people can edit them. */
function yamlOf(groups: readonly GuidanceGroupSchema[]): string {
  const categories = new Map<string, Pick<GuidanceGroupSchema, 'icon'> & { items: object[] }>();
  for (const { title, icon, items } of groups) {
    if (items.length === 0) continue;
    const same = categories.get(title); // "Plans" and "Plans " are two in a file, and one here
    const own = items.map(({ icon: _, ...item }) => item);
    categories.set(title, { icon: same?.icon ?? icon, items: [...(same?.items ?? []), ...own] });
  }
  return stringify(categories, { lineWidth: 0 });
}

function parsedAgain(source: string): GuidanceGroupSchema[] {
  try {
    return parseGuidance(source);
  } catch {
    throw invalid('Prompt examples exceed the category, prompt or content limits.');
  }
}
