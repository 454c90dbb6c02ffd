import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes.js';
import { oneStop } from './one-stop.js';

/** At the left of what it leads to: categories, groups, views. */
export const SideList = ({ label, children }: { label: string; children: ReactNode }) => (
  <nav
    ref={oneStop}
    aria-label={label}
    className="relative grid w-50 shrink-0 grid-cols-1 content-start gap-0.5 overflow-y-auto bg-canvas p-2 max-[720px]:w-35"
  >
    {children}
  </nav>
);

interface ItemProps {
  current: boolean;
  onChoose: () => void;
  icon?: LucideIcon | undefined;
  /** In place of an icon: one that the user has chosen. */
  picture?: ReactNode;
  /** How many rows stand behind it. */
  count?: number;
  /** A menu for the thing itself. */
  menu?: ReactNode;
  children: ReactNode;
}

export const SideItem = ({ current, onChoose, icon: Icon, picture, count, menu, children }: ItemProps) => (
  <div
    data-row
    className={classes(
      'flex min-h-8 items-center rounded-md',
      current ? 'bg-fill-strong text-ink' : 'text-ink-2 hover:bg-fill hover:text-ink',
    )}
  >
    <button
      type="button"
      aria-current={current ? 'page' : undefined}
      onClick={onChoose}
      className="flex min-h-8 min-w-0 flex-1 items-center gap-2 rounded-md px-3 py-1 text-left font-medium -outline-offset-2 max-[720px]:px-2"
    >
      {Icon && <Icon aria-hidden className="size-4 shrink-0 max-[720px]:hidden" strokeWidth={1.75} />}
      {picture && (
        <span aria-hidden className="grid size-4 shrink-0 place-items-center max-[720px]:hidden">
          {picture}
        </span>
      )}
      <span className="min-w-0 flex-1 text-pretty wrap-break-word hyphens-auto max-[720px]:line-clamp-2">
        {children}
      </span>
      {count !== undefined && <span className="text-xs font-normal text-ink-3 tabular-nums">{count}</span>}
    </button>
    {menu}
  </div>
);

/** Above the items that belong together. */
export const SideHeading = ({ children, action }: { children: ReactNode; action?: ReactNode }) => (
  <header className="mt-3 flex min-h-7 items-center justify-between pl-3 text-xs font-medium text-ink-3 max-[720px]:pl-2">
    <h2>{children}</h2>
    {action}
  </header>
);
