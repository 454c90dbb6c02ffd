import { cutText } from '../../../kernel/text.js';
import type { EvolveSkill, HighProfileEvolveInput } from '../high-profile.js';
import { INSTRUCTIONS } from './instructions.js';
import { observationBlock } from './observation-block.js';

export function buildHighProfileEvolvePrompt(input: HighProfileEvolveInput): string {
  const { agent, scoreboardBefore, regime, signals, observations, prompt, skills } = input;
  const passRate = regime.pass_rate === null ? 'n/a' : `${Math.round(regime.pass_rate * 100)}%`;
  return `You are the application's high-profile internal agent evolution engine.
Do not call any tools. Analyze the target agent's current instructions (\`AGENTS.md\`), its skills and the execution evidence below, and return only one valid JSON object.

## Target Agent
- ID: ${agent.id}
- Name: ${agent.name}
- Ownership: ${agent.ownership}
- Purpose: ${agent.purpose}
- Default Task: ${agent.defaultTask || '(none)'}

## Current Scoreboard & Regime
- Scoreboard Before: ${scoreboardBefore.totalScore}/100 (${scoreboardBefore.grade})
- Regime pass_rate: ${passRate}, patterns: ${regime.patterns.join(', ') || 'none'}
- Extracted Signals: ${cutText(JSON.stringify(signals), { units: 1_500 })}

## Recent Execution Observations
${observationBlock(observations)}

## Current AGENTS.md
${markdown(prompt)}

## Current Skills
${skills.length === 0 ? '(no skills currently present)' : skills.map(skillEntry).join('\n\n')}

## Directive
${directives(input).join('\n')}

${INSTRUCTIONS}`;
}

const markdown = (text: string): string => `\`\`\`markdown\n${text}\n\`\`\``;

const skillEntry = ({ name, description, content, protected: isProtected }: EvolveSkill): string =>
  isProtected
    ? `- **${name}** (PROTECTED builtin — do not edit or delete): ${description || 'builtin skill'}`
    : `### Skill: ${name} (editable / removable)\n${markdown(content)}`;

const directives = ({ reviewOnly, request = '' }: HighProfileEvolveInput): string[] => [
  reviewOnly
    ? 'Read-only advice requested: return reviewOnly=true and do not propose resource changes.'
    : 'Prepare a suggestion for the user to review; do not claim it has already been applied or tested.',
  request.trim() === ''
    ? 'User triggered automatic evolution from evidence (no manual text request — diagnose AGENTS.md, skills, and execution observations to optimize this Agent).'
    : `User improvement request: ${JSON.stringify(request.trim())}`,
];
