import type { SessionTools, Tool } from '../types.js';

const MOST = 20;

export type FoundTool = Pick<Tool, 'name' | 'description'>;

/** The tools that have any of these words in name or description, the best first. From now on the model sees them. */
export function findTools(tools: SessionTools | undefined, query: string): FoundTool[] {
  const words = query.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  const found = (tools?.all ?? [])
    .filter(({ name }) => !OWN.has(name))
    .map((tool) => ({ tool, score: scoreOf(tool, words) }))
    .filter(({ score }) => score > 0)
    .sort((left, right) => right.score - left.score)
    .slice(0, MOST)
    .map(({ tool: { name, description } }) => ({ name, description }));
  tools?.show(found.map(({ name }) => name));
  return found;
}

/** A script and a search are of no use to a script. */
const OWN = new Set(['codemode', 'tool_search']);

function scoreOf({ name, description }: Tool, words: readonly string[]): number {
  const [inName, inText] = [name.toLowerCase(), description.toLowerCase()];
  return words.reduce((sum, word) => sum + (inName.includes(word) ? 3 : 0) + (inText.includes(word) ? 1 : 0), 0);
}
