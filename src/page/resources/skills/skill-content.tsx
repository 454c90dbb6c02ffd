import { X } from 'lucide-react';
import { IconButton } from '../../shared/kit/icon-button.js';
import { Section } from '../../shared/kit/section.js';
import { Select } from '../../shared/kit/select.js';
import { TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import type { SkillDesk } from './skill-desk.js';

/** The files of a skill, one at a time, as they are written. */
export function SkillContentView({ desk }: { desk: SkillDesk }) {
  const content = useStore(desk, (state) => state.content);
  const busy = useStore(desk, (state) => state.busy);
  if (!content) return null;
  const { id, version, path, paths, text } = content;
  return (
    <Section
      title={t('Skill content')}
      actions={
        <IconButton
          icon={X}
          label={t('Close skill content')}
          busy={busy}
          onClick={() => desk.set({ content: undefined })}
        />
      }
    >
      <div className="flex">
        <Select
          look="filter"
          label={t('Skill file')}
          value={path}
          busy={busy}
          choices={paths.map((each) => ({ value: each, label: each }))}
          onChange={(chosen) => void desk.read(id, version, chosen)}
        />
      </div>
      <TextView label={path}>{text}</TextView>
    </Section>
  );
}
