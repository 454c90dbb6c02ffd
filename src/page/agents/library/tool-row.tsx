import { PanelLeftClose, PanelLeftOpen } from 'lucide-react';
import { IconButton } from '../../shared/kit/icon-button.js';
import { FilterBar, SearchField } from '../../shared/kit/search-field.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { orderRecent } from '../../shared/recent.js';
import { RecentItemPicker } from '../../shared/recent-item-picker.js';
import { type RecentLoader, recentItems } from '../../shared/recent-list.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { recencyKey, useFact } from '../../shared/workspace.js';
import type { Library } from './library.js';

interface Props {
  library: Library;
  hasSideBar: boolean;
  onSideBar: () => void;
}

/** Finds an agent: by where it is, when it was used, what it is called or how it is. */
export function ToolRow({ library, hasSideBar, onSideBar }: Props) {
  const { query, status, sort } = useStore(library.view, (state) => state);
  return (
    <FilterBar>
      <IconButton
        icon={hasSideBar ? PanelLeftClose : PanelLeftOpen}
        label={hasSideBar ? t('Collapse Agent sidebar') : t('Expand Agent sidebar')}
        aria-expanded={hasSideBar}
        onClick={onSideBar}
      />
      <RecentAgents />
      <SearchField
        label={t('Search Agents')}
        placeholder={t('Search name or purpose…')}
        value={query}
        onChange={(text) => library.show({ query: text })}
      />
      <Select
        look="filter"
        label={t('Filter Agent status')}
        value={status}
        choices={[
          { value: '', label: t('All statuses') },
          { value: 'Ready', label: t('Ready') },
          { value: 'Running', label: t('Running') },
          { value: 'Needs setup', label: t('Needs setup') },
        ]}
        onChange={(chosen) => library.show({ status: chosen })}
      />
      <Select
        look="filter"
        label={t('Sort Agents')}
        value={sort}
        choices={[
          { value: 'name', label: t('Name') },
          { value: 'created', label: t('Newest created') },
        ]}
        onChange={(chosen) => library.show({ sort: chosen })}
      />
    </FilterBar>
  );
}

function RecentAgents() {
  const navigation = useScreenNavigation();
  const agents = useFact((state) => state.agents);
  const key = useFact(recencyKey);
  const load: RecentLoader = (...page) => {
    const items = agents
      .filter(({ archived }) => !archived)
      .map(({ id, name, description }) => ({ id, title: name, preview: description }));
    return recentItems(orderRecent(items, key))(...page);
  };
  return (
    <RecentItemPicker
      label={t('Recent agents')}
      load={load}
      loadKey={agents}
      onSelect={({ id }) => navigation?.showConversation(id)}
    />
  );
}
