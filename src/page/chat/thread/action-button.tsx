import type { LucideIcon } from 'lucide-react';

interface Props {
  icon: LucideIcon;
  label: string;
  onClick: () => void;
  disabled?: boolean;
}

/** There are hundreds of these below a long conversation, so the browser's own tooltip has to do. */
export const ActionButton = ({ icon: Icon, label, ...rest }: Props) => (
  <button
    type="button"
    aria-label={label}
    title={label}
    className="grid size-6 place-items-center rounded-md text-ink-3 hover:not-disabled:bg-fill hover:not-disabled:text-ink disabled:opacity-45"
    {...rest}
  >
    <Icon aria-hidden className="size-4" strokeWidth={1.75} />
  </button>
);
