import { join } from 'node:path';
import type { ResourceSelectionSchema } from '../../contracts/agents/resource-selection.js';
import type { TransferServices } from './agent-transfer.js';
import { isBelow } from './bundle-format.js';
import type { OpenedImport } from './open-import.js';

/** Puts the skills of the bundle into the library, which has some of them already, and selects them as they were. */
export async function importSkills(
  { skills: { imports, library } }: TransferServices,
  { bundle }: Pick<OpenedImport, 'bundle'>,
  folder: string,
): Promise<Pick<ResourceSelectionSchema, 'skills' | 'disabledSkills'>> {
  const { librarySkills = [], config } = bundle;
  const skills: ResourceSelectionSchema['skills'] = [];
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
    if (!enabled) disabled = [...disabled, `${place}/SKILL.md`];
  }
  return { skills, ...(disabled.length > 0 && { disabledSkills: [...new Set(disabled)] }) };
}
