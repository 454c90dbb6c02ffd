import { bareId } from '../providers/bare-id.js';
import type { Model } from '../types.js';

/** What price lists don't tell of a model. Its id does: makers name their families consistently. */
type Traits = Pick<Model, 'input' | 'reasoning' | 'maxTokens'>;

const THINKS =
  /^(o\d|gpt-[5-9]|gpt-oss|codex|claude-(?!instant|v?[12]\b|3(?![-.]7))|gemini-(2\.5|[3-9])|grok-(3-mini|[4-9]|build|code)|deepseek-(r1|reasoner|flash|v3[.p][1-9]|v[4-9])|qwq|qwen-?3|kimi-k(2-thinking|2[.p][5-9]|[3-9])|glm-(4[.p][5-9]|[5-9])|minimax-m\d|magistral|mistral-(small-2603|medium-3-5|large-4)|nemotron|mimo|step-3|muse)/;
const DOES_NOT_THINK = /chat|instruct|coder|non-reasoning|-image|haiku-4-0/;
const SEES =
  /^(gpt-(4o|4\.1|4-turbo|[5-9])|o[134](?!.*mini)|o4-mini|claude-|gemini-|gemma-[3-9]|grok-4|llama-4|pixtral|mistral-(small|medium|large-(2512|4))|ministral-.*2512|kimi-k(2[.p][5-9]|[3-9])|qwen3[.p][5-9]|muse)|vision|(^|[-.\d])vl?(-|$)/;

/** The longest answer, in tokens; the first matching row holds. */
const OUTPUT_LIMITS: readonly [RegExp, number][] = [
  [/^claude-opus-4([-.][01])?(-\d{8})?$/, 32_000],
  [/^claude-(3[-.]7|(sonnet|opus|haiku)-4(?![-.][6-9]))/, 64_000],
  [/^claude-(instant|v?[12]\b|3)/, 4096],
  [/^claude-/, 128_000],
  [/^gpt-[5-9]/, 128_000],
  [/^o\d/, 100_000],
  [/^gpt-4\.1/, 32_768],
  [/^gemini-(2\.5|[3-9])/, 65_536],
];
const USUAL_OUTPUT_LIMIT = 16_384;

export function modelTraits(id: string): Traits {
  const name = bareId(id);
  return {
    input: SEES.test(name) ? ['text', 'image'] : ['text'],
    reasoning: THINKS.test(name) && !DOES_NOT_THINK.test(name),
    maxTokens: OUTPUT_LIMITS.find(([family]) => family.test(name))?.[1] ?? USUAL_OUTPUT_LIMIT,
  };
}
