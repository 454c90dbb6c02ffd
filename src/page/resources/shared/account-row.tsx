import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface Props {
  /** Its accessible name: "Saved connection Work". */
  name: string;
  icon: LucideIcon;
  title: string;
  /** Below the title, in small print. */
  children?: ReactNode;
  /** A `Badge` that says how things stand. */
  status?: ReactNode;
  /** Buttons, the one that opens the account last. */
  actions: ReactNode;
}

/** One account, setup or package in a list of a `Section`. A line divides it from the one above. */
export const AccountRow = ({ name, icon: Icon, title, children, status, actions }: Props) => (
  <article
    aria-label={name}
    className="flex flex-wrap items-center gap-x-4 gap-y-2 border-t border-line py-2.5 first:border-t-0 first:pt-1 last:pb-1"
  >
    <div className="flex min-w-56 flex-1 items-start gap-3">
      <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-ink-3" strokeWidth={1.75} />
      <div className="min-w-0">
        <p className="font-medium wrap-anywhere">{title}</p>
        <div className="text-xs wrap-anywhere text-ink-3">{children}</div>
      </div>
    </div>
    <div className="ml-auto flex flex-wrap items-center justify-end gap-2">
      {status}
      {actions}
    </div>
  </article>
);
