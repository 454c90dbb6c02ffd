import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface Props {
  icon: LucideIcon;
  /** What is missing. */
  title: string;
  hint?: string;
  /** The one button that changes it. */
  children?: ReactNode;
}

export const Empty = ({ icon: Icon, title, hint, children }: Props) => (
  <div className="grid justify-items-center gap-2 p-12 text-center">
    <Icon aria-hidden className="size-6 text-ink-3" strokeWidth={1.75} />
    <p className="font-semibold">{title}</p>
    {hint && <p className="max-w-100 text-pretty text-ink-2">{hint}</p>}
    {children && <div className="mt-2 flex gap-2">{children}</div>}
  </div>
);
