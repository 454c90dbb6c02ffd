import { compareUnits } from '../../../../kernel/collation.js';
import { cutText } from '../../../../kernel/text.js';
import type { StepContext } from '../signals.js';
import { recordOf, recordsOf, textOf } from '../values.js';

type Conversation = readonly Readonly<Record<string, unknown>>[];

/** What each run did, in a few lines. */
export function compressTrajectories({ observations }: Pick<StepContext, 'observations'>) {
  const per_task = observations
    .map(({ task, trajectory }) => ({
      task_id: task.id,
      compressed: compressOneTrajectory(trajectory.conversation),
    }))
    .sort((left, right) => compareUnits(left.task_id, right.task_id));
  return { per_task };
}

/** Commands, errors and answers in the order in which they came. */
interface Course {
  readonly commands: { readonly name: string; readonly command: string }[];
  readonly errors: { readonly command: string; readonly text: string }[];
  readonly answers: string[];
}

export function compressOneTrajectory(conversation: Conversation): string {
  const { commands, errors, answers } = courseOf(conversation);
  const shown = commands.map(({ name, command }) => `${name}(${command})`);
  const repeated = repetitionsIn(commands.map(({ command }) => command));
  const answer = answers.at(-1);
  const lines = [
    `Commands: ${commands.length}, Errors: ${errors.length}, Submitted: ${answer === undefined ? 'False' : 'True'}`,
    ...shown.slice(0, 3).map((call) => `[start] ${call}`),
  ];
  if (errors.length > 0) lines.push(`\n--- Errors (${errors.length}) ---`);
  for (const { command, text } of errors) lines.push(`  cmd: ${command}`, `  err: ${cutText(text, { units: 200 })}`);
  if (repeated.length > 0) lines.push('\n--- Repeated commands ---');
  for (const [command, count] of repeated) lines.push(`  ${command} (x${count})`);
  if (shown.length > 0) lines.push('\n--- Final commands ---');
  for (const call of shown.slice(-3)) lines.push(`  ${call}`);
  if (answer !== undefined) lines.push(`\n[submitted] ${answer}`);
  return lines.join('\n');
}

function courseOf(conversation: Conversation): Course {
  const course: Course = { commands: [], errors: [], answers: [] };
  for (const { role, content, tool_calls } of conversation) {
    if (role === 'assistant') {
      for (const call of recordsOf(tool_calls)) note(call, course);
    } else if (role === 'tool') {
      const text = textOf(content).trim();
      if (isError(text)) course.errors.push({ command: course.commands.at(-1)?.command ?? '', text });
    }
  }
  return course;
}

function note(call: Readonly<Record<string, unknown>>, { commands, answers }: Course): void {
  const name = textOf(call.function);
  const { cmd, command, code, answer } = recordOf(call.arguments);
  const asked = textOf(cmd || command || code);
  if (name === 'submit' || name === 'task_submit') answers.push(textOf(answer));
  else if (asked !== '') commands.push({ name, command: cutText(asked, { units: 200 }) });
}

const ERROR_MARKERS_UPPER = /ERROR:|TIMEOUT/;
const ERROR_MARKERS_LOWER = /error:|traceback|no such file|command not found/;

/** In capitals a mark counts anywhere; otherwise only at the beginning, since answers speak of errors too. */
const isError = (text: string): boolean =>
  ERROR_MARKERS_UPPER.test(text) ||
  ERROR_MARKERS_LOWER.test(text.slice(0, 120).toLowerCase()) ||
  text.slice(0, 80).toLowerCase().includes('timed out');

function repetitionsIn(commands: readonly string[]): [command: string, count: number][] {
  const counts = new Map<string, number>();
  for (const command of commands) counts.set(command, (counts.get(command) ?? 0) + 1);
  return [...counts].filter(([, count]) => count >= 3).sort(([left], [right]) => compareUnits(left, right));
}
