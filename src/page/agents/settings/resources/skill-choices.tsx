import { BUNDLED_SKILL_IDS, usedSkills } from '../../../../contracts/agents/resource-selection.js';
import { Checkbox } from '../../../shared/kit/checkbox.js';
import { Notice } from '../../../shared/kit/notice.js';
import { t } from '../../../shared/language/translate.js';
import { Card } from '../../../shared/settings/card.js';
import { edits } from './agent-resources.js';
import { LibrarySkill } from './library-skill.js';
import { Note } from './note.js';
import type { ResourceChoices } from './use-resource-choices.js';

interface Props {
  choices: ResourceChoices;
  /** The paths of the agent's skill files. */
  skillPaths: readonly string[];
}

/** The skills of an agent: from the application, of its own, and from the library. */
export function SkillChoices({ choices, skillPaths }: Props) {
  const { agent, resources, edit, catalog } = choices;
  if (!catalog) return null;
  const { disabledSkills = [] } = resources.selection;
  const hasShell = resources.bash || agent.coding != null;
  const own = skillPaths.filter((path) => !/^(skills\/library-|predefine-skills\/)/.test(path));
  return (
    <Card title={t('Skills')}>
      <Note>{t('Shared skills use a selected library version. Agent-specific skills belong only to this Agent.')}</Note>
      <Notice tone="info">
        {t('Selected skills provide instructions, not permissions or proof that a task will succeed.')}{' '}
        {hasShell
          ? t('CLI execution is configured. Command availability and sign-in still need to be tested.')
          : t('CLI execution is off. Skills that require shell commands need Bash in Tools and permissions.')}
      </Notice>
      <div className="grid gap-2">
        {BUNDLED_SKILL_IDS.map((id) => (
          <Checkbox
            key={id}
            checked={resources.productSkills.includes(id)}
            onChange={(isWanted) => edit(edits.productSkill(id, isWanted))}
          >
            {id} · {t('Built-in')}
          </Checkbox>
        ))}
        {own.map((path) => (
          <Checkbox
            key={path}
            checked={!disabledSkills.includes(path)}
            onChange={(isWanted) => edit(edits.ownSkill(path, isWanted))}
          >
            <span className="min-w-0 wrap-anywhere">
              {path.replace(/^skills\//, '').replace(/\/SKILL\.md$/, '')} · {t('This Agent only')}
            </span>
          </Checkbox>
        ))}
      </div>
      {catalog.skills.map((skill) => (
        <LibrarySkill
          key={skill.id}
          skill={skill}
          chosen={usedSkills(resources.selection).find(({ id }) => id === skill.id)?.version}
          hasShell={hasShell}
          edit={edit}
        />
      ))}
      {catalog.unavailable?.skills ? (
        <Notice tone="bad">{catalog.unavailable.skills}</Notice>
      ) : (
        catalog.skills.length === 0 && <p>{t('No skills in the library yet.')}</p>
      )}
      <Note>{t('To add or manage resources, save or cancel settings, then open Resources → Skills.')}</Note>
    </Card>
  );
}
