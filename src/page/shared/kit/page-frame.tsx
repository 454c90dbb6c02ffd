import type { ReactNode } from 'react';

interface Props {
  /** A few words above the heading. */
  caption?: string;
  heading: string;
  /** One sentence below the heading. */
  description?: string;
  /** Buttons for the whole page. */
  actions?: ReactNode;
  /** A `Table` or a `List` takes the height that is left, and scrolls by itself. */
  children: ReactNode;
}

/** What a tab shows. */
export const PageFrame = ({ caption, heading, description, actions, children }: Props) => (
  <div className="flex min-h-0 flex-1 flex-col gap-4 px-6 pt-6 max-[720px]:px-4 max-[720px]:pt-4">
    <header className="flex flex-wrap items-end gap-x-4 gap-y-3">
      <div className="min-w-48 flex-1">
        {caption && <p className="text-xs font-medium text-ink-3">{caption}</p>}
        <h1 className="text-xl font-semibold text-balance wrap-anywhere">{heading}</h1>
        {description && <p className="text-pretty text-ink-2">{description}</p>}
      </div>
      {actions && <div className="flex flex-wrap gap-2">{actions}</div>}
    </header>
    {children}
  </div>
);
