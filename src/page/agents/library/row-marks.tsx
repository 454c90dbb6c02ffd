import { Star } from 'lucide-react';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { Tick } from '../../shared/kit/checkbox.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { rowOf, useFact } from '../../shared/workspace.js';
import { type Library, MAX_SELECTED } from './library.js';

interface Props {
  library: Library;
  agent: AgentDirectoryRow;
}

/** At the beginning of an agent's row: whether it is selected, and whether it is a favourite. */
export function RowMarks({ library, agent: listed }: Props) {
  // The table may draw its rows a moment later. The next click must not speak of the agent as it was before the last one.
  const agent = useFact((state) => rowOf(state, listed.id)) ?? listed;
  const { id, name, favorite, ownership } = agent;
  const isSelected = useStore(library, ({ selected }) => selected.includes(id));
  const isFull = useStore(library, ({ selected }) => selected.length >= MAX_SELECTED);
  const busy = useStore(library, (state) => state.busy);
  return (
    <span className="flex items-center">
      <span className="w-6">
        {ownership === 'user' && (
          <Tick
            label={t('Select {v0}', { v0: name })}
            checked={isSelected}
            disabled={isFull && !isSelected}
            onChange={() => library.toggle(id)}
          />
        )}
      </span>
      <IconButton
        icon={Star}
        label={`${favorite ? 'Unfavorite' : 'Favorite'} ${name}`}
        aria-pressed={favorite}
        busy={busy}
        onClick={() => void library.favor([agent], !favorite)}
        className="aria-pressed:text-accent-ink aria-pressed:[&>svg]:fill-current"
      />
    </span>
  );
}
