import { Confirm } from '../../shared/kit/confirm.js';
import { t } from '../../shared/language/translate.js';
import type { LibrarySkill } from './library-skill.js';
import type { SkillDesk } from './skill-desk.js';

interface Props {
  desk: SkillDesk;
  skill: LibrarySkill;
  onClose: () => void;
}

/** Asks before a skill is gone for all agents. */
export const RemoveSkill = ({ desk, skill, onClose }: Props) => (
  <Confirm
    title={t('Remove this skill?')}
    act={t('Remove skill')}
    acting={t('Removing…')}
    onConfirm={() => desk.remove(skill)}
    onClose={onClose}
  >
    {skill.usedBy.length > 0
      ? t('Agents that use it lose it. Its credentials stay.')
      : t('No Agent uses it. Its credentials stay.')}
  </Confirm>
);
