import { randomUUID } from 'node:crypto';
import { failureText } from '../../contracts/executions/failure-text.js';
import type { EffectiveProfile, ModelRuns } from '../../contracts/executions/model-runs.js';
import { Refusal } from '../../contracts/operation.js';
import { cutText } from '../../kernel/text.js';
import type { UndescribedSkill } from './skill-imports.js';

/** Fifteen seconds for the answer, and two for the start of a worker. */
const TIMEOUT_MS = 17_000;
const MIN_CHARS = 15;
const READING_ORDER = 'Read SKILL.md -> s/*.md -> c/*.md.';

const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();
const withoutStop = (text: string): string => text.replace(/(?<![.。])[.。]+$/, '');

/** Has the low profile describe a skill. Whatever goes wrong, there is a description in the end. */
export async function synthesizeSkillDescriptionWithLowProfile(
  skill: UndescribedSkill,
  runs: ModelRuns,
  profile: EffectiveProfile,
): Promise<string> {
  const purpose = oneLine(skill.userDescription);
  const current = oneLine(skill.currentDescription);
  const fallback = purpose ? cutText(`${withoutStop(purpose)} — ${current}`, { units: 260 }) : current;
  const written = await answer(promptFor(skill, purpose, current), runs, profile).catch((error) => {
    console.error('A skill was described without a model:', error);
    return '';
  });
  const text = oneLine(oneLine(written).replace(/^["'`]+|(?<!["'`])["'`]+$/g, ''));
  if (text.length < MIN_CHARS) return fallback;
  return cutText(text.includes('SKILL.md') ? text : `${withoutStop(text)}. ${READING_ORDER}`, { units: 280 });
}

async function answer(prompt: string, runs: ModelRuns, low: EffectiveProfile): Promise<string> {
  const target = { id: `skill-description-${randomUUID()}`, name: 'Skill description', kind: 'ask' } as const;
  try {
    const { outcome, text } = await runs.run({
      target,
      prompt,
      profile: { ...low, thinkingLevel: 'low' },
      timeoutMs: TIMEOUT_MS,
    });
    if (outcome.status !== 'succeeded') throw new Refusal('EXECUTION_FAILED', failureText(outcome));
    return text;
  } finally {
    runs.removeTarget(target.id);
  }
}

const promptFor = ({ name, method, source, skillMd }: UndescribedSkill, purpose: string, current: string): string =>
  [
    'Write the frontmatter `description` for an AI Agent skill so the Agent immediately knows WHEN to select this skill and WHAT systems/commands/endpoints it covers.',
    '',
    `Skill name: ${name}`,
    `Creation method: ${method.toUpperCase()} (${source})`,
    `User's simple description of what this skill is for: ${purpose || '(none provided — infer from document)'}`,
    `Baseline extracted summary: ${current}`,
    'Compiled SKILL.md overview & section map:',
    cutText(skillMd, { units: 3_000 }),
    '',
    'Requirements:',
    "1. Combine the user's simple purpose with the concrete capabilities/sections from the document.",
    '2. Keep it to 1-2 concise sentences (maximum 240 characters, single line, no quotes or markdown code blocks).',
    `3. End with: ${READING_ORDER}`,
    'Output ONLY the final description string.',
  ].join('\n');
