import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes.js';

const tones = {
  plain: 'bg-fill text-ink-2',
  info: 'bg-accent-soft text-accent-ink',
  ok: 'bg-ok-soft text-ok-ink',
  warn: 'bg-warn-soft text-warn-ink',
  bad: 'bg-bad-soft text-bad-ink',
} as const;

interface Props {
  tone?: keyof typeof tones;
  /** A status always has one: colour alone tells nothing to some readers. */
  icon?: LucideIcon;
  children: ReactNode;
}

export const Badge = ({ tone = 'plain', icon: Icon, children }: Props) => (
  <span
    className={classes(
      'inline-flex h-5 shrink-0 items-center gap-1 rounded-sm px-1.5 text-xs font-medium whitespace-nowrap',
      tones[tone],
    )}
  >
    {Icon && <Icon aria-hidden className="size-3.5" strokeWidth={2} />}
    {children}
  </span>
);
