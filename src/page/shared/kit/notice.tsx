import { CircleCheck, Info, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes.js';

const tones = {
  info: { icon: Info, look: 'bg-accent-soft text-accent-ink' },
  ok: { icon: CircleCheck, look: 'bg-ok-soft text-ok-ink' },
  warn: { icon: TriangleAlert, look: 'bg-warn-soft text-warn-ink' },
  bad: { icon: TriangleAlert, look: 'bg-bad-soft text-bad-ink' },
} as const;

interface Props {
  tone: keyof typeof tones;
  children: ReactNode;
  /** Buttons at its end. */
  actions?: ReactNode;
}

/** One line in place, above what it is about. A failure is announced at once, all else when there is time. */
export function Notice({ tone, children, actions }: Props) {
  const { icon: Icon, look } = tones[tone];
  return (
    <div
      role={tone === 'bad' ? 'alert' : 'status'}
      className={classes('flex min-h-9 items-start gap-2 rounded-md py-1 ps-3', actions ? 'pe-1' : 'pe-3', look)}
    >
      <Icon aria-hidden className="mt-1.5 size-4 shrink-0" strokeWidth={1.75} />
      <p className="min-w-0 flex-1 py-1 text-pretty wrap-anywhere">{children}</p>
      {actions}
    </div>
  );
}
