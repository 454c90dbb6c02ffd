import { FolderInput, Star, X } from 'lucide-react';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { Button } from '../../shared/kit/button.js';
import { Checkbox } from '../../shared/kit/checkbox.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { type Library, MAX_SELECTED } from './library.js';
import { viewName } from './views.js';

interface Props {
  library: Library;
  /** In the order in which they are shown. */
  agents: readonly AgentDirectoryRow[];
  /** Says which view this is, where nothing else does. */
  hasSideBar: boolean;
}

/** What is listed, what of it is selected, and what can be done with that. */
export function SelectionLine({ library, agents, hasSideBar }: Props) {
  const { selected, groups, busy } = useStore(library, (state) => state);
  const view = useStore(library.view, (state) => state.view);
  const own = agents.filter(({ ownership }) => ownership === 'user');
  const chosen = own.filter(({ id }) => selected.includes(id));
  const isAll = chosen.length > 0 && chosen.length === own.length;
  const selectAll = (all: boolean) => library.select(all ? own.slice(0, MAX_SELECTED).map(({ id }) => id) : []);
  return (
    <div className="flex min-h-7 flex-wrap items-center gap-x-3 gap-y-1 pl-3">
      {!hasSideBar && <span className="font-medium">{viewName(view, groups?.groups)}</span>}
      <Checkbox
        aria-label={t('Select visible user Agents')}
        checked={isAll}
        disabled={own.length === 0}
        onChange={selectAll}
      >
        <span className="text-ink-2 tabular-nums">
          {chosen.length > 0 ? t('{v0} selected', { v0: chosen.length }) : t('{v0} Agents', { v0: agents.length })}
        </span>
      </Checkbox>
      {chosen.length > 0 && (
        <div className="flex flex-wrap gap-1">
          <Button
            icon={FolderInput}
            disabled={!groups}
            busy={busy}
            onClick={() => library.ask({ about: 'move', agents: chosen })}
          >
            {t('Move to group')}
          </Button>
          <Button icon={Star} busy={busy} onClick={() => void library.favor(chosen, true)}>
            {t('Favorite')}
          </Button>
          <Button icon={X} onClick={() => library.select([])}>
            {t('Clear selection')}
          </Button>
        </div>
      )}
    </div>
  );
}
