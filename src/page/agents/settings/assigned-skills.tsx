/*
 * Splits the agent's resources into skills and other files, and shows each skill with the files
 * that lie in its folder. The key of an entry joins path and hash, so a skill whose text has
 * changed starts as a new entry instead of keeping what the old one had loaded.
 */
import type { ResourceEntrySchema } from '../../../contracts/agents/resources.js';
import type { Bridge } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';
import { isSkill, ResourceDetails } from './resource-details.js';

interface Props {
  api: Bridge;
  agentId: string;
  resources: readonly ResourceEntrySchema[];
}

/** What the agent's skills say, to be read. */
export function AssignedSkills({ api, agentId, resources }: Props) {
  const skills = resources.filter(isSkill);
  const others = resources.filter((resource) => !isSkill(resource));
  return (
    <Card
      title={t('Assigned skill content')}
      description={t('Expand a skill to read its description and instructions. Bundled skills are included.')}
    >
      {skills.length === 0 && <p>{t('No skills saved.')}</p>}
      <div className="grid gap-1">
        {skills.map((skill) => {
          // '/s/cable/SKILL.md' becomes '/s/cable/'. The slash at the end stays, so files in
          // '/s/cable-2/' are not taken for this skill's.
          const folder = skill.path.slice(0, -'SKILL.md'.length);
          return (
            <ResourceDetails
              key={`${skill.path} ${skill.sha256}`}
              api={api}
              agentId={agentId}
              resource={skill}
              supporting={others.filter(({ path }) => path.startsWith(folder))}
            />
          );
        })}
      </div>
    </Card>
  );
}
