import type { EvolveObservationSchema } from '../../../../contracts/improvement/observation.js';
import { compareUnits } from '../../../../kernel/collation.js';
import type { StepContext } from '../signals.js';
import { recordsOf, scoreOf, textOf } from '../values.js';

interface Pattern {
  readonly pattern_name: string;
  readonly matches: (observation: EvolveObservationSchema) => boolean;
  /** So many observations must match. */
  readonly minimum: number;
  readonly description: string;
  readonly suggested_fix: string;
}

const isBetween = (score: number, low: number, high: number): boolean => score >= low && score <= high;

/** In the order of their names. */
const patterns: readonly Pattern[] = [
  {
    pattern_name: 'missed_code_opportunity',
    matches: ({ feedback, trajectory }) => {
      const tools = trajectory.steps.flatMap(({ tool_calls }) => recordsOf(tool_calls).map(({ tool }) => textOf(tool)));
      return !feedback.success && tools.length >= 15 && !tools.some((tool) => tool.includes('execute_code'));
    },
    minimum: 2,
    description: 'Tasks with 15+ tool calls but no code execution (search/iteration likely)',
    suggested_fix: 'Lower code execution threshold: use for search tasks at 10+ calls',
  },
  {
    pattern_name: 'multi_requirement_miss',
    matches: ({ feedback, task }) => isBetween(scoreOf(feedback.score), 0.45, 0.55) && / and | also /.test(task.input),
    minimum: 3,
    description: 'Agent fulfills some requirements but misses others (score ~0.5)',
    suggested_fix: 'Add structured requirement extraction protocol',
  },
  {
    pattern_name: 'near_miss',
    matches: ({ feedback }) => isBetween(scoreOf(feedback.score), 0.65, 0.75),
    minimum: 3,
    description: 'Agent gets most claims right but misses one detail',
    suggested_fix: 'Strengthen final verification: check EVERY requirement',
  },
  {
    pattern_name: 'wrong_entity_targeting',
    matches: ({ feedback, trajectory }) => scoreOf(feedback.score) === 0 && trajectory.output.length > 100,
    minimum: 2,
    description: 'Agent produces output but scores 0.0 (wrong entity likely)',
    suggested_fix: 'Add early entity verification checkpoint',
  },
];

/** What goes wrong again and again. */
export function detectPatterns({ observations, settings }: Pick<StepContext, 'observations' | 'settings'>) {
  const found = patterns.flatMap(({ matches, minimum, ...pattern }) => {
    const matching = observations.filter(matches);
    if (matching.length < minimum) return [];
    const task_ids = matching.map(({ task }) => task.id).sort(compareUnits);
    const { pattern_name, description, suggested_fix } = pattern;
    const seen = { count: matching.length, task_ids: task_ids.slice(0, 5) };
    return [{ pattern_name, ...seen, description, suggested_fix, examples: [] as string[] }];
  });
  const corrections = settings.strict_parity ? new Map<string, string>() : correctionsIn(observations);
  return {
    patterns: found,
    names: found.map(({ pattern_name }) => pattern_name),
    ...(corrections.size > 0 && { hallucination_map: Object.fromEntries(corrections) }),
  };
}

/**
 * A tool says that there is no such tool, and which one was meant. The lookahead takes the wrong name as a whole, or a long
 * one would be tried in all its parts.
 */
const correction =
  /unknown (?:tool|operation)\s+["']?(?=([\w.-]+))\1["']?(?:.*?use\s+["']?([\w.-]+)|(?:\s*,)?\s*did you mean\s+["']?([\w.-]+))/i;

function correctionsIn(observations: readonly EvolveObservationSchema[]): Map<string, string> {
  const corrections = new Map<string, string>();
  for (const { role, content } of observations.flatMap(({ trajectory }) => trajectory.conversation)) {
    const [, wrong, used, meant] = (role === 'tool' && correction.exec(textOf(content))) || [];
    const right = used ?? meant;
    if (wrong !== undefined && right !== undefined) corrections.set(wrong, right);
  }
  return corrections;
}
