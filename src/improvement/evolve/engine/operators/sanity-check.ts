import type { InMemoryAgentWorkspace } from '../agent-workspace.js';
import type { Changes, Scope } from '../scope.js';
import type { EngineSettings, StepContext } from '../signals.js';
import { isOverfitting, linesOf, stripFrontmatter } from '../texts.js';

/** Tidies up after all others. The order matters: each fix sees the ones before it. */
export function sanityCheck({ workspace, settings }: StepContext, scope: Scope): Changes {
  const fixes = [
    ...(scope.prompts === 'rw' ? [shorten] : []),
    ...(scope.skills === 'rw' ? [removeEmptySkills, removeNearDuplicates] : []),
    ...(scope.prompts === 'rw' ? [removeOverfittingLines] : []),
    ...(scope.skills === 'rw' ? [removeExcessSkills] : []),
    ...(scope.prompts === 'rw' ? [restoreIdentity] : []),
  ];
  return { count: fixes.reduce((total, fix) => total + fix(workspace, settings), 0), details: {} };
}

/** Tells how much it has changed. */
type Fix = (workspace: InMemoryAgentWorkspace, settings: EngineSettings) => number;

const shorten: Fix = (workspace, { seed_prompt, prompt_max_chars: limit }) => {
  const prompt = workspace.readPrompt();
  if (prompt.length <= limit) return 0;
  workspace.writePrompt(truncatePrompt(prompt, seed_prompt, limit));
  return 1;
};

const removeEmptySkills: Fix = (workspace, { protect_skills, strict_parity }) => {
  const empty = workspace
    .listSkills()
    .filter(({ name }) => strict_parity || !protect_skills.includes(name))
    .filter(({ name }) => stripFrontmatter(workspace.readSkill(name)).trim().length < 20);
  for (const { name } of empty) workspace.deleteSkill(name);
  return empty.length;
};

const removeNearDuplicates: Fix = (workspace, { strict_parity }) => {
  if (!strict_parity) return 0;
  const skills = workspace.listSkills().map(({ name }) => {
    const body = stripFrontmatter(workspace.readSkill(name));
    return { name, length: body.length, words: new Set(body.toLowerCase().match(/\b[a-z]{3,}\b/g)) };
  });
  const removed = new Set<string>();
  for (const [index, skill] of skills.entries()) {
    if (removed.has(skill.name)) continue;
    const twin = skills
      .slice(index + 1)
      .find((other) => !removed.has(other.name) && areAlike(skill.words, other.words));
    if (twin) removed.add(twin.length > skill.length ? skill.name : twin.name);
  }
  for (const name of removed) workspace.deleteSkill(name);
  return removed.size;
};

function areAlike(left: ReadonlySet<string>, right: ReadonlySet<string>): boolean {
  const shared = [...left].filter((word) => right.has(word)).length;
  return shared / (left.size + right.size - shared) > 0.6; // without any word it is no number, which is not above
}

const removeOverfittingLines: Fix = (workspace) => {
  const lines = linesOf(workspace.readPrompt().replace(/\r?\n$/, ''));
  const kept = lines.filter((line) => !isOverfitting(line));
  if (kept.length === lines.length) return 0;
  workspace.writePrompt(kept.join('\n'));
  return 1;
};

const removeExcessSkills: Fix = (workspace, { strict_parity, max_skills }) => {
  const skills = workspace.listSkills();
  const excess = strict_parity ? skills.slice(0, Math.max(0, skills.length - max_skills)) : [];
  for (const { name } of excess) workspace.deleteSkill(name);
  return excess.length;
};

const restoreIdentity: Fix = (workspace, { seed_prompt }) => {
  const identity = (seed_prompt.split('\n\n', 1)[0] ?? '').trim();
  const prompt = workspace.readPrompt();
  if (prompt.includes(identity)) return 0;
  workspace.writePrompt(`${identity}\n\n${prompt}`);
  return 1;
};

/** The seed, and as many further sections as fit. A later, shorter one can take the place of one that does not. */
export function truncatePrompt(prompt: string, seed: string, limit: number): string {
  const headers = new Set(sectionsOf(seed).map(headerOf));
  let result = seed.trimEnd();
  let budget = limit - result.length;
  for (const section of sectionsOf(prompt)) {
    const header = headerOf(section);
    if (header === '' || headers.has(header) || section.length + 2 > budget) continue;
    result += `\n\n${section.trimEnd()}`;
    budget -= section.length + 2;
  }
  return `${result.trimEnd()}\n`;
}

const sectionsOf = (text: string): string[] => text.split(/^(?=## )/m);
const headerOf = (section: string): string => (section.split('\n', 1)[0] ?? '').trim();
