import { join } from 'node:path';
import { mainFileOf, type ResourceSelectionSchema } from '../../contracts/agents/resource-selection.js';
import { bringsSignIn } from '../../skills/service.js';
import type { TransferServices } from './agent-transfer.js';
import { isBelow } from './bundle-format.js';
import type { OpenedImport } from './open-import.js';

/**
 * Puts the skills of the bundle into the library, which has some of them already, and selects them as they were. One with which
 * a sign-in of the user would go along is off until the user wants that.
 */
export async function importSkills(
  { skills: { imports, library } }: TransferServices,
  { bundle }: Pick<OpenedImport, 'bundle'>,
  folder: string,
): Promise<{ selected: Pick<ResourceSelectionSchema, 'skills' | 'disabledSkills'>; checks: string[] }> {
  const { librarySkills = [], config } = bundle;
  const skills: ResourceSelectionSchema['skills'] = [];
  const checks: string[] = [];
  let disabled = config.resourceSelection?.disabledSkills ?? [];
  const present = new Set((await library.listAll()).map(({ id }) => id));
  for (const { id: old, root, enabled } of librarySkills) {
    const skill = await imports.adopt(join(folder, root)).catch(async (error) => {
      // Where one has no place any more, the others must not fill the library for nothing.
      for (const { id } of skills) if (!present.has(id)) await library.remove(id);
      throw error;
    });
    skills.push(skill);
    const place = `skills/library-${skill.id}`;
    const former = `skills/library-${old}`;
    disabled = disabled.map((path) => (isBelow(former, path) ? place + path.slice(former.length) : path));
    const { skill: known, latest } = await library.inspect(skill.id);
    const isWithheld = enabled && bringsSignIn(known);
    if (isWithheld) {
      checks.push(
        `Library skill ${latest.name}: a sign-in of yours goes along with it, so it is off; enable it in Agent Settings when you trust this Agent with that.`,
      );
    }
    if (!enabled || isWithheld) disabled = [...disabled, mainFileOf(skill.id)];
  }
  return { selected: { skills, ...(disabled.length > 0 && { disabledSkills: [...new Set(disabled)] }) }, checks };
}
