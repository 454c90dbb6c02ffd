import type { EvolveObservationSchema } from '../../../contracts/improvement/observation.js';
import { cutText } from '../../../kernel/text.js';
import { hasFailed } from '../scoreboard.js';

const MAX_SHOWN = 6;

export function observationBlock(observations: readonly EvolveObservationSchema[]): string {
  if (observations.length === 0) {
    return '(no execution records yet — evaluate based on AGENTS.md, skills, purpose, and user request)';
  }
  return observations.slice(0, MAX_SHOWN).map(entryOf).join('\n');
}

function entryOf({ task, trajectory, feedback }: EvolveObservationSchema, index: number): string {
  const { metadata } = task;
  const { truncation, snapshotContext, tailDiagnostics } = metadata;
  const count = (name: string) => `${name}=${metadata[name] ?? 'unknown'}`;
  const counts = ['taskRequestCount', 'cacheWarmingCount', 'retryOrDiagnosticCount'].map(count).join(', ');
  const lines = [
    `- Observation #${index + 1} [score=${feedback.score}, success=${feedback.success}]:`,
    `Task/Input: ${taskText(task)}`,
    ...(truncation ? [`Evidence Completeness: ${JSON.stringify(truncation)}`] : []),
    ...(snapshotContext ? [`Runtime Context Snapshot: ${JSON.stringify(snapshotContext)}`] : []),
    `Turn & Usage Accounting: ${counts}`,
    `Output/Detail: ${shortened(feedback.detail || trajectory.output, 700, 400)}`,
    `Steps (Head + Failed + Tail): ${JSON.stringify(trajectory.steps.filter(isTelling))}`,
    ...(Array.isArray(tailDiagnostics) && tailDiagnostics.length > 0
      ? [`Tail Diagnostics: ${JSON.stringify(tailDiagnostics)}`]
      : []),
  ];
  return lines.join('\n  ');
}

function taskText({ input, metadata }: EvolveObservationSchema['task']): string {
  if (metadata.promptMissing === true) {
    return '(unavailable — execution snapshot missing; do not treat output as task prompt)';
  }
  return input.trim() === '' ? '(empty)' : shortened(input, 800, 500);
}

/** The beginning and the last 300 characters of a longer text. */
function shortened(text: string, limit: number, head: number): string {
  if (text.length <= limit) return text;
  const beginning = cutText(text, { units: head });
  return `${beginning} ...[truncated]... ${text.slice(-300).replace(/^[\udc00-\udfff]/, '')}`;
}

/** Of more than ten steps, the first three, the last five and those that have failed. */
const isTelling = (step: Readonly<Record<string, unknown>>, index: number, steps: readonly unknown[]): boolean =>
  steps.length <= 10 || index < 3 || index >= steps.length - 5 || hasFailed(step);
