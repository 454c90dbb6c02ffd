import { Ellipsis } from 'lucide-react';
import { t } from '../language/translate.js';
import type { Action, Submenu } from './action.js';
import { Button } from './button.js';
import { IconButton } from './icon-button.js';
import { Menu } from './menu.js';

interface Props {
  /** What the row is about. */
  name: string;
  /** The few that are in constant use. In a narrow window only their icons are seen. */
  buttons?: readonly Action[];
  menu?: readonly (readonly (Action | Submenu)[])[];
}

/** At the end of a row: quiet buttons, and everything else in a menu. */
export const RowActions = ({ name, buttons = [], menu }: Props) => (
  <div className="flex items-center justify-end gap-1">
    {buttons.map((action) => (
      <Button
        key={action.label}
        icon={action.icon}
        title={action.hint ?? action.label}
        aria-label={action.name}
        disabled={action.disabled}
        onClick={action.run}
      >
        <span className="bar-label">{action.label}</span>
      </Button>
    ))}
    {menu && (
      <Menu trigger={<IconButton icon={Ellipsis} label={t('More actions for {v0}', { v0: name })} />} groups={menu} />
    )}
  </div>
);
