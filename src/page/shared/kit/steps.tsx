import { Circle, CircleCheck, CircleDot, CircleX, LoaderCircle, type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { phrase, t } from '../language/translate.js';
import { classes } from './classes.js';

const states = {
  done: { icon: CircleCheck, look: 'text-ok-ink', word: phrase('Done') },
  current: { icon: CircleDot, look: 'text-accent-ink', word: '' },
  running: { icon: LoaderCircle, look: 'animate-turn text-accent-ink', word: phrase('In progress') },
  attention: { icon: TriangleAlert, look: 'text-warn-ink', word: phrase('Needs attention') },
  failed: { icon: CircleX, look: 'text-bad-ink', word: phrase('Failed') },
  next: { icon: Circle, look: 'text-ink-3', word: '' },
} as const satisfies Record<string, { icon: LucideIcon; look: string; word: string }>;

export type StepState = keyof typeof states;

/** Of the step at `index`, when the one at `at` has come to `now`. */
export const stepState = (index: number, at: number, now: StepState = 'current'): StepState =>
  index < at ? 'done' : index > at ? 'next' : now;

/** Where the user stands in something that takes several steps, each a `Step`. */
export const Steps = ({ label, children }: { label: string; children: ReactNode }) => (
  <ol
    aria-label={label}
    className={classes(
      'grid grid-cols-[repeat(auto-fit,minmax(108px,1fr))] gap-x-4 gap-y-3',
      'max-[720px]:has-[>:nth-child(4):last-child]:grid-cols-2', // else the fourth would stand alone
    )}
  >
    {children}
  </ol>
);

interface StepProps {
  state: StepState;
  title: string;
  hint?: string;
}

export function Step({ state, title, hint }: StepProps) {
  const { icon: Icon, look, word } = states[state];
  const isNow = state !== 'done' && state !== 'next';
  return (
    <li
      aria-current={isNow ? 'step' : undefined}
      className={classes(
        'grid grid-cols-[auto_1fr] content-start gap-x-2 border-t-2 pt-2',
        isNow ? 'border-accent-ink' : 'border-line',
      )}
    >
      <Icon aria-hidden className={classes('mt-0.5 size-4', look)} strokeWidth={1.75} />
      <p className={classes('font-medium text-pretty', state === 'next' && 'text-ink-3')}>
        {title}
        {word && <span className="sr-only"> · {t(word)}</span>}
      </p>
      {hint && <p className="col-start-2 text-xs text-pretty text-ink-3">{hint}</p>}
    </li>
  );
}
