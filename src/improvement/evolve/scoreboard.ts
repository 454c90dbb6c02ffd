import type { EvolveObservationSchema } from '../../contracts/improvement/observation.js';
import type {
  LightweightScoreboardDimensionSchema,
  LightweightScoreboardReportSchema,
} from '../../contracts/improvement/scoreboard.js';
import type { InMemoryAgentWorkspace } from './engine/agent-workspace.js';
import { isOverfitting, linesOf, stripFrontmatter } from './engine/texts.js';
import { textOf } from './engine/values.js';

type Observations = readonly EvolveObservationSchema[];
type Dimension = LightweightScoreboardDimensionSchema;

const COMPACT_CHARS = 4_500;

/** Rates an agent by its texts and its past runs. Nothing is run and no model is asked. */
export function computeLightweightScoreboard(
  workspace: InMemoryAgentWorkspace,
  observations: Observations,
): LightweightScoreboardReportSchema {
  const seen = observations.length > 0;
  const dimensions = {
    taskSuccessAndAccuracy: seen ? accuracy(observations) : unseen(30),
    turnEconomy: seen ? economy(observations) : unseen(20),
    tokenAndContextEfficiency: efficiency(workspace.readPrompt().length),
    toolCallPrecisionAndBatching: seen ? precision(observations) : unseen(15),
    instructionAndSkillHygiene: hygiene(workspace),
  };
  const all = Object.values(dimensions);
  const sum = all.reduce((total, { score }) => total + score, 0);
  const totalScore = Math.min(100, Math.max(0, sum));
  const isVerified = all.every(({ status }) => status === 'measured');
  return { totalScore, grade: isVerified ? gradeOf(totalScore) : 'unverified', dimensions };
}

function gradeOf(total: number): LightweightScoreboardReportSchema['grade'] {
  if (total >= 90) return 'elite';
  if (total >= 75) return 'healthy';
  return total >= 60 ? 'bloated' : 'critical';
}

const measured = (maxScore: number, score: number, ...notes: string[]): Dimension => ({
  score,
  maxScore,
  status: 'measured',
  notes,
});

const unknown = (maxScore: number, note: string): Dimension => ({
  score: 0,
  maxScore,
  status: 'unknown',
  notes: [`Unknown — ${note}`],
});

const unseen = (maxScore: number): Dimension => unknown(maxScore, 'no execution observations supplied.');

const averageOf = (numbers: readonly number[]): number =>
  numbers.reduce((total, number) => total + number, 0) / numbers.length;

function accuracy(observations: Observations): Dimension {
  const average = averageOf(observations.map(({ feedback }) => feedback.score));
  const note = `Average task score ${(average * 100).toFixed(1)}% across ${observations.length} observation(s).`;
  return measured(30, Math.round(average * 30), note);
}

function economy(observations: Observations): Dimension {
  const counts = observations
    .map(({ task }) => task.metadata.taskRequestCount)
    .filter((count): count is number => typeof count === 'number' && Number.isFinite(count) && count > 0);
  if (counts.length < observations.length) {
    return unknown(
      20,
      `complete task model-request counts are available for ${counts.length} of ${observations.length} observation(s) (tool calls and cache warming are excluded).`,
    );
  }
  const average = averageOf(counts);
  const score = Math.max(0, Math.round(20 - Math.max(0, average - 3) * 4));
  const note = `Average ${average.toFixed(1)} task model request(s) per execution across ${counts.length} verified record(s).`;
  return measured(20, score, note);
}

function efficiency(length: number): Dimension {
  if (length <= COMPACT_CHARS) return measured(20, 20, `AGENTS.md is compact (${length} chars).`);
  const penalty = Math.min(12, 3 * Math.ceil((length - COMPACT_CHARS) / 800));
  const note = `AGENTS.md length (${length} chars) exceeds compact threshold (-${penalty} pts).`;
  return measured(20, 20 - penalty, note);
}

function precision(observations: Observations): Dimension {
  const errors = observations.reduce((total, observation) => total + toolErrors(observation), 0);
  if (errors === 0) return measured(15, 15, 'Zero tool call errors across observed executions.');
  const penalty = Math.min(12, 4 * errors);
  return measured(15, 15 - penalty, `${errors} tool call error(s) observed (-${penalty} pts).`);
}

/** The same error can stand among the steps and in the conversation. */
function toolErrors({ trajectory: { conversation, steps } }: EvolveObservationSchema): number {
  const told = conversation.filter(
    ({ role, content }) => role === 'tool' && textOf(content).toUpperCase().includes('ERROR:'),
  );
  return Math.max(told.length, steps.filter(hasFailed).length);
}

export const hasFailed = (step: Readonly<Record<string, unknown>>): boolean =>
  step.status === 'failed' || Boolean(step.error);

function hygiene(workspace: InMemoryAgentWorkspace): Dimension {
  const skills = workspace.listSkills();
  let score = 15;
  const notes: string[] = [];
  const lose = (points: number, what: string) => {
    score -= points;
    notes.push(`${what} (-${points} pts).`);
  };
  for (const { name } of skills) {
    const body = stripFrontmatter(workspace.readSkill(name)).trim();
    const isPlaceholder =
      name === 'improved-workflow' && body.startsWith('# Improved Workflow Guidance') && body.length < 240;
    if (body.length < 20) lose(4, `Empty/broken skill detected: ${name}`);
    else if (isPlaceholder) lose(6, `Unrefined placeholder skill detected: ${name}`);
  }
  if (linesOf(workspace.readPrompt()).some(isOverfitting)) {
    lose(6, 'Prompt contains batch-specific overfitting lines');
  }
  if (notes.length === 0) notes.push(`Clean instruction & skill hygiene (${skills.length} focused skill(s)).`);
  return measured(15, Math.max(0, score), ...notes);
}
