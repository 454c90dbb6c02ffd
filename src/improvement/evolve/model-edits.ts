import type { HighProfileAnswer } from './high-profile.js';
import type { Subject } from './subject.js';

const PLACEHOLDER = 'improved-workflow';
/** Names that stand for no skill; the second is the folder of drafts. */
const NO_SKILLS = ['', '_drafts'];

/** Changes the agent's texts as the model has answered, and tells how often. What comes with the agent stays. */
export function takeEdits(
  { workspace, skills }: Subject,
  { updatedAgentsMd, writeSkills = {}, deleteSkills = [] }: HighProfileAnswer,
): number {
  const isProtected = (name: string) => skills.some((skill) => skill.protected && skill.name === name);
  let edits = 0;
  const instructions = updatedAgentsMd?.trim() ?? '';
  if (instructions.length > 20 && `${instructions}\n` !== workspace.readPrompt()) {
    workspace.writePrompt(`${instructions}\n`);
    edits++;
  }
  for (const name of deleteSkills) {
    if (isProtected(name) || workspace.readSkill(name) === '') continue;
    workspace.deleteSkill(name);
    edits++;
  }
  for (const [key, text] of Object.entries(writeSkills)) {
    const name = skills.some((skill) => skill.name === key) ? key : nameOf(key);
    if (NO_SKILLS.includes(name) || isProtected(name) || typeof text !== 'string' || text.trim() === '') continue;
    const content = withFrontmatter(name, `${text.trim()}\n`);
    if (content === workspace.readSkill(name)) continue;
    workspace.writeSkill(name, content);
    edits++;
  }
  const placeholder = workspace.readSkill(PLACEHOLDER);
  const isLeftOver = placeholder.includes('# Improved Workflow Guidance') && placeholder.length < 300;
  if (edits > 0 && isLeftOver && !Object.hasOwn(writeSkills, PLACEHOLDER)) {
    workspace.deleteSkill(PLACEHOLDER);
    edits++;
  }
  return edits;
}

/** The name of a new skill. One that the agent has keeps its name, or there would be two of it. */
const nameOf = (key: string): string =>
  key
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_-]/g, '-');

const withFrontmatter = (name: string, content: string): string =>
  content.startsWith('---\n')
    ? content
    : `---\nname: ${name}\ndescription: Workflow guidance for ${name}\n---\n\n${content}`;
