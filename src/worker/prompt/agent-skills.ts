import { dirname, join } from 'node:path';
import type { Skill } from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { skillMetadata } from '../../formats/skill-metadata.js';

/**
 * The skills among the agent's resources. Those of the product come first, and of several with one name the first is
 * kept. One that does not say what it is for fails them all: the agent would work without it, and nobody would know.
 */
export function agentSkills({ resources, resourceSelection, resourceDirectory, cwd }: AgentContext): Skill[] {
  const disabled = new Set(resourceSelection?.disabledSkills);
  const place = ([path]: readonly [string, string]) => (path.startsWith('predefine-skills/') ? 0 : 1);
  const files = Object.entries(resources)
    .filter(([path]) => path.endsWith('/SKILL.md') && !disabled.has(path))
    .sort((left, right) => place(left) - place(right));
  const skills = new Map<string, Skill>();
  for (const [path, text] of files) {
    const { name, description } = skillMetadata(path, text);
    if (skills.has(name)) continue;
    const filePath = join(resourceDirectory ?? cwd, path);
    skills.set(name, {
      name,
      description,
      filePath,
      baseDir: dirname(filePath),
      sourceInfo: { path: filePath, source: 'ruravo', scope: 'project', origin: 'package' },
      disableModelInvocation: false,
    });
  }
  return [...skills.values()];
}
