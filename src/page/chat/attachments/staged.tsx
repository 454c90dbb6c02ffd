import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { shownPath } from '../../../contracts/file-name.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { t } from '../../shared/language/translate.js';

interface Props<Item> {
  label: string;
  items: readonly Item[];
  disabled: boolean;
  onChange: (left: Item[]) => void;
  picture: (item: Item) => ReactNode;
  titleOf?: (item: Item) => string;
}

/** What goes with the next message, and can still be taken out. */
export function Staged<Item extends { name: string }>(props: Props<Item>) {
  const { label, items, disabled, onChange, picture, titleOf = ({ name }) => name } = props;
  if (!items.length) return null;
  return (
    <ul aria-label={label} className="flex min-w-0 flex-wrap gap-1">
      {items.map((item, index) => (
        <li
          key={index}
          title={shownPath(titleOf(item))}
          className="flex h-8 min-w-0 items-center gap-1.5 rounded-md border border-line bg-raised pl-1.5"
        >
          {picture(item)}
          <span className="max-w-48 truncate">{shownPath(item.name)}</span>
          <IconButton
            icon={X}
            label={t('Remove {v0}', { v0: shownPath(item.name) })}
            disabled={disabled}
            onClick={() => onChange(items.filter((other) => other !== item))}
          />
        </li>
      ))}
    </ul>
  );
}
