/*
 * Shows the user's own skills with a search field, two filters and a refresh button above a table.
 * The skills come from the desk, while the filter is state of this component and is applied here,
 * without asking the host again. Only the filtered skills are passed to SkillTable, but whether
 * the library counts as empty is decided on the unfiltered list.
 */
import { BookOpen, RefreshCw } from 'lucide-react';
import { useMemo, useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Empty } from '../../shared/kit/empty.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { FilterBar, SearchField } from '../../shared/kit/search-field.js';
import { Section } from '../../shared/kit/section.js';
import { Select } from '../../shared/kit/select.js';
import { Skeleton } from '../../shared/kit/skeleton.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { creationMethodIds, creationMethods } from './creation-methods.js';
import type { SkillDesk } from './skill-desk.js';
import { everySkill, filterSkills } from './skill-filter.js';
import { testStatuses } from './skill-status.js';
import { SkillTable } from './skill-table.js';

/** The skills that the user has added for all agents. */
export function SkillList({ desk }: { desk: SkillDesk }) {
  // Undefined until the skills have been read for the first time, which is different from an empty
  // array: the first shows a skeleton, the second the note that there are no skills.
  const skills = useStore(desk, (state) => state.skills);
  const unread = useStore(desk, (state) => state.unread);
  const busy = useStore(desk, (state) => state.busy);
  const [filter, setFilter] = useState(everySkill);
  // Filtering again is needed only when the list or the filter has changed, not when busy does.
  // Before the first read it works on an empty list.
  const shown = useMemo(() => filterSkills(skills ?? [], filter), [skills, filter]);
  const methods = creationMethodIds.map((id) => ({ value: id, label: t(creationMethods[id].title) }));
  // Typed as literals, so that each id is accepted both as a key of testStatuses and as a status
  // of the filter. The order here is the order in the menu.
  const statuses = (['passed', 'login_required', 'failed', 'untested'] as const).map((id) => ({
    value: id,
    label: t(testStatuses[id].label),
  }));

  // An error in unread takes the place of the skeleton, since nothing is loading any more, but it
  // does not hide skills that were read earlier. If there are skills and the filter matches none,
  // the table stays and shows its own message.
  return (
    <Section
      title={t('Custom skills')}
      actions={
        <Button icon={RefreshCw} busy={busy} onClick={() => void desk.refresh()}>
          {t('Refresh')}
        </Button>
      }
    >
      {unread && <Notice tone="bad">{unread}</Notice>}
      <FilterBar>
        <SearchField
          label={t('Search skills')}
          placeholder={t('Search skills...')}
          value={filter.query}
          onChange={(query) => setFilter({ ...filter, query })}
        />
        <Select
          look="filter"
          label={t('Filter by method')}
          value={filter.method}
          choices={[{ value: 'all', label: t('All methods') }, ...methods]}
          onChange={(method) => setFilter({ ...filter, method })}
        />
        <Select
          look="filter"
          label={t('Filter by status')}
          value={filter.status}
          choices={[{ value: 'all', label: t('All statuses') }, ...statuses]}
          onChange={(status) => setFilter({ ...filter, status })}
        />
      </FilterBar>
      {!skills && !unread && <Skeleton label={t('Loading…')} rows={4} rowClass="h-13" />}
      <FocusKeeper className="outline-0">
        {skills?.length === 0 && <Empty icon={BookOpen} title={t('No skills in the library yet.')} />}
        {skills && skills.length > 0 && <SkillTable desk={desk} skills={shown} />}
      </FocusKeeper>
    </Section>
  );
}
