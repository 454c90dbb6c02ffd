import { ArrowDown, ArrowUp, Ellipsis, Pencil, Plus, Trash2 } from 'lucide-react';
import { type ComponentProps, useMemo } from 'react';
import { type AgentGroupSchema, builtInAgentGroups } from '../../../contracts/agents/organization.js';
import { catalogIcon } from '../../shared/avatar/catalog-icon.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { Menu } from '../../shared/kit/menu.js';
import { SideHeading, SideItem, SideList } from '../../shared/kit/side-list.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { useFact } from '../../shared/workspace.js';
import type { Library } from './library.js';
import { isInView, type ViewKey } from './library-view.js';
import { archived, FOLDER, mainViews, ungrouped } from './views.js';

/** Leads to a part of the agents, whatever is searched in it. */
export function SideBar({ library }: { library: Library }) {
  const groups = useStore(library, (state) => state.groups);
  const busy = useStore(library, (state) => state.busy);
  return (
    <SideList label={t('Agent groups')}>
      {mainViews.map(({ id, label, icon }) => (
        <ViewItem key={id} library={library} view={id} icon={icon}>
          {t(label)}
        </ViewItem>
      ))}
      <SideHeading
        action={
          <IconButton
            icon={Plus}
            label={t('Add group')}
            disabled={!groups}
            busy={busy}
            onClick={() => groups && library.ask({ about: 'group', revision: groups.revision })}
          />
        }
      >
        {t('Groups')}
      </SideHeading>
      {builtInAgentGroups.map(({ id, name, icon }) => (
        <ViewItem key={id} library={library} view={id} picture={catalogIcon(icon)}>
          {t(name)}
        </ViewItem>
      ))}
      {groups?.groups.map((group) => (
        <ViewItem
          key={group.id}
          library={library}
          view={`group:${group.id}`}
          picture={catalogIcon(group.icon ?? FOLDER)}
          menu={<GroupMenu library={library} group={group} />}
        >
          {group.name}
        </ViewItem>
      ))}
      <ViewItem library={library} view="ungrouped" icon={ungrouped.icon}>
        {t(ungrouped.label)}
      </ViewItem>
      <div className="mt-3 border-t border-line pt-2">
        <ViewItem library={library} view="archived" icon={archived.icon}>
          {t(archived.label)}
        </ViewItem>
      </div>
    </SideList>
  );
}

interface ItemProps extends Pick<ComponentProps<typeof SideItem>, 'icon' | 'picture' | 'menu' | 'children'> {
  library: Library;
  view: ViewKey;
}

function ViewItem({ library, view, ...rest }: ItemProps) {
  const agents = useFact((state) => state.agents);
  const count = useMemo(() => agents.filter((agent) => isInView(agent, view)).length, [agents, view]);
  const current = useStore(library.view, (state) => state.view === view);
  return <SideItem current={current} onChoose={() => library.show({ view })} count={count} {...rest} />;
}

function GroupMenu({ library, group }: { library: Library; group: AgentGroupSchema }) {
  const { revision = 0, groups = [] } = useStore(library, (state) => state.groups) ?? {};
  const busy = useStore(library, (state) => state.busy);
  const isLast = groups.at(-1)?.id === group.id;
  const { id, name } = group;
  return (
    <Menu
      trigger={<IconButton icon={Ellipsis} label={t('Manage group {v0}', { v0: name })} busy={busy} />}
      groups={[
        [
          {
            label: t('Edit group'),
            icon: Pencil,
            run: () => library.ask({ about: 'group', revision, group }),
          },
          {
            label: t('Move up'),
            icon: ArrowUp,
            disabled: groups[0]?.id === id,
            run: () => void library.moveGroup(id, -1),
          },
          { label: t('Move down'), icon: ArrowDown, disabled: isLast, run: () => void library.moveGroup(id, 1) },
        ],
        [
          {
            label: t('Delete group'),
            icon: Trash2,
            danger: true,
            run: () => library.ask({ about: 'group-deletion', revision, group }),
          },
        ],
      ]}
    />
  );
}
