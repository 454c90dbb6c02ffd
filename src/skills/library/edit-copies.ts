import { dirname, join } from 'node:path';
import type { LibrarySkillSchema } from '../../contracts/skills/skills.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { entryAt } from '../../kernel/managed-path.js';
import type { SkillImports } from '../import/skill-imports.js';
import type { InspectedSkill, SkillLibrary } from './skill-library.js';

/** Folders in which the user changes skills by hand. Nothing removes them: what is unfinished must not be lost. */
export class EditCopies {
  constructor(
    private readonly folder: string,
    private readonly library: Pick<SkillLibrary, 'inspect'>,
    private readonly imports: Pick<SkillImports, 'import'>,
  ) {}

  /** Gives the folder with the files of the current version. Files that the user has changed in it stay as they are. */
  async prepare(id: string, expectedVersion: string): Promise<{ path: string; version: string }> {
    const { files } = await this.#inspect(id, expectedVersion, 'Skill changed. Refresh before editing.');
    const path = this.#path(id, expectedVersion);
    for (const [name, text] of files) {
      const file = join(path, name);
      await makeFolder(dirname(file));
      await sweepStaged(file);
      if (!(await entryAt(file))) await atomicFile(file, text); // half a text would pass for the user's own
    }
    return { path, version: expectedVersion };
  }

  /** Makes the copy the current version of its skill. */
  async save(id: string, expectedVersion: string, versionsInUse?: ReadonlySet<string>): Promise<LibrarySkillSchema> {
    await this.#inspect(id, expectedVersion, 'Skill changed. Refresh before saving edits.');
    return this.imports.import({ source: this.#path(id, expectedVersion), id, expectedVersion, versionsInUse });
  }

  async #inspect(id: string, expectedVersion: string, refusal: string): Promise<InspectedSkill> {
    const skill = await this.library.inspect(id);
    if (skill.latest.version !== expectedVersion) throw new Error(refusal);
    return skill;
  }

  #path(id: string, version: string): string {
    return join(this.folder, id, version);
  }
}
