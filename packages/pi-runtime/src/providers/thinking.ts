import { type Model, THINKING_LEVELS, type ThinkingLevel } from '../types.js';
import { bareId } from './bare-id.js';

/**
 * The levels that a family of models can be asked for; the first matching row holds. An empty row is a model that
 * thinks as it likes and refuses to be told. Ids are looked at without the maker's name in front ("anthropic/…").
 */
const FAMILIES: readonly [RegExp, string][] = [
  [/^claude-(opus-4[-.][78]|(opus|sonnet)-5(?![-.]\d\b)|haiku-5)/, 'off low medium high xhigh max'],
  [/^claude-(opus|sonnet)-4[-.]6/, 'off low medium high max'],
  [/^claude-([1-3]|(opus|sonnet|haiku)-4)/, 'off minimal low medium high xhigh max'],
  [/^claude-/, 'low medium high xhigh max'], // whatever came later always thinks
  [/^gpt-oss/, 'low medium high'],
  [/^o\d/, 'low medium high'],
  [/^gpt-5-pro/, 'high'],
  [/^gpt-5\.\d-pro/, 'medium high xhigh'],
  [/^gpt-5\.1-codex-max|^gpt-5\.[2-5]-codex/, 'low medium high xhigh'],
  [/^gpt-5(\.1)?-codex/, 'low medium high'],
  [/^gpt-5\.1/, 'off low medium high'],
  [/^gpt-5\.[2-5]/, 'off low medium high xhigh'],
  [/^gpt-5\.\d|^gpt-6-(sol|luna)|^gpt-6\.1-terra/, 'off low medium high xhigh max'],
  [/^gpt-5/, 'minimal low medium high'],
  [/^gpt-/, 'low medium high xhigh max'],
  [/^gemini-2\.5-pro/, 'minimal low medium high'],
  [/^gemini-2/, 'off minimal low medium high'],
  [/^gemini-3-pro/, 'low high'],
  [/^gemini-4-(hydrogen|neon)/, 'low medium high xhigh'],
  [/^gemini-[34].*flash/, 'minimal low medium high'],
  [/^gemini-/, 'low medium high'],
  [/^grok-4\.[67]/, 'low medium high xhigh'],
  [/^grok-4\.5/, 'low medium high'],
  [/^grok-4\.3/, 'off low medium high'],
  [/^grok-3-mini/, 'low high'],
  [/^grok-/, ''],
  [/^deepseek-(flash|v[4-9])/, 'off low high max'],
  [/^deepseek-(reasoner|r1)/, ''],
  [/^(mistral-(medium|small)|ministral)/, 'off high'],
  [/^magistral/, ''],
  [/^qwen/, 'off high'],
];
const UNKNOWN = 'off low medium high';

/** The thinking levels that a model tells apart, weakest first. Empty: it cannot be told how much to think. */
export function thinkingLevels(model: Pick<Model, 'id' | 'reasoning'>): readonly ThinkingLevel[] {
  if (!model.reasoning) return [];
  const row = FAMILIES.find(([family]) => family.test(bareId(model.id)))?.[1] ?? UNKNOWN;
  return THINKING_LEVELS.filter((level) => row.split(' ').includes(level));
}

/** The strongest level of the model that is not above the wanted one; its weakest when there is none. */
export function clampThinkingLevel(
  model: Pick<Model, 'id' | 'reasoning'>,
  wanted: ThinkingLevel,
): ThinkingLevel | undefined {
  const levels = thinkingLevels(model);
  const limit = THINKING_LEVELS.indexOf(wanted);
  return levels.findLast((level) => THINKING_LEVELS.indexOf(level) <= limit) ?? levels[0];
}

/** For formats that count thinking in tokens instead of naming a level. */
export const THINKING_TOKENS: Record<ThinkingLevel, number> = {
  off: 0,
  minimal: 1024,
  low: 4096,
  medium: 8192,
  high: 16_384,
  xhigh: 24_576,
  max: 32_768,
};

/** Claude up to 4.5 takes a number of tokens to think, later ones an effort. */
export const thinksByBudget = ({ id }: Pick<Model, 'id'>): boolean =>
  /^claude-([1-3]|(opus|sonnet|haiku)-4([-.][0-5])?(-\d{6,}|-latest|$))/.test(bareId(id));
