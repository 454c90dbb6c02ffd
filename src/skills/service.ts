import { join } from 'node:path';
import { usedSkills } from '../contracts/agents/resource-selection.js';
import { type Ground, type Opened, quiet } from '../kernel/roster.js';
import type { SystemSecrets } from './credentials/credential-secrets.js';
import { SkillCredentials } from './credentials/skill-credentials.js';
import { resolveSkillsRuntimeContext, type SkillsEnvironment } from './credentials/skills-environment.js';
import { SkillImports } from './import/skill-imports.js';
import { EditCopies } from './library/edit-copies.js';
import { SkillLibrary } from './library/skill-library.js';
import { PiPlugins } from './plugins/pi-plugins.js';
import { shippedPlugins } from './plugins/shipped-plugins.js';

export { bringsSignIn } from './credentials/skills-environment.js';
export type { PluginCopy } from './plugins/pi-plugins.js';

/** All that the user has given to every agent, in parts. */
export interface Equipment {
  readonly skills: Skills;
  /** The skills that the user keeps for all agents. */
  readonly library: SkillLibrary;
  /** The packages that the user has installed for the agent runtime. */
  readonly plugins: PiPlugins;
}

export function openSkills({ directory, roster }: Ground, secrets: SystemSecrets): Opened<Equipment> {
  const skills = roster.add('skills', new Skills(directory, secrets), {
    close: (skills) => skills.settled(),
    holdsWorkspace: null,
    isAtWork: null,
  });
  return { skills, library: quiet(skills.library), plugins: quiet(skills.plugins) };
}

/** What the user has given to all agents: skills, the credentials that they sign in with, and packages. */
export class Skills {
  readonly library: SkillLibrary;
  readonly imports: SkillImports;
  readonly edits: EditCopies;
  readonly credentials: SkillCredentials;
  readonly plugins: PiPlugins;

  constructor(dataDirectory: string, secrets: SystemSecrets) {
    const folder = join(dataDirectory, 'skill-library');
    this.library = new SkillLibrary(join(folder, 'skills.json'));
    this.imports = new SkillImports(this.library);
    this.edits = new EditCopies(join(folder, 'edits'), this.library, this.imports);
    this.credentials = new SkillCredentials(join(dataDirectory, 'skill-credentials'), secrets);
    this.plugins = new PiPlugins(join(dataDirectory, 'pi-plugins'), shippedPlugins());
  }

  /** What the credentials of the selected skills bring into the shell of a run. */
  async contextOf(selection: Parameters<typeof usedSkills>[0]): Promise<Partial<SkillsEnvironment>> {
    const selected = usedSkills(selection);
    if (selected.length === 0) return {};
    const skills = (await this.library.listAll()).filter(
      ({ id, enabled }) => enabled && selected.some((skill) => skill.id === id),
    );
    return resolveSkillsRuntimeContext(skills, this.credentials);
  }

  /** Resolves when everything that was asked for so far has been saved. */
  async settled(): Promise<void> {
    await Promise.all([this.library.settled(), this.credentials.settled(), this.plugins.settled()]);
  }
}
