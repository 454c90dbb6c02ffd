import type { ReactNode } from 'react';
import { t } from '../language/translate.js';
import { classes } from './classes.js';
import { type ComparedLine, foldLines } from './compare-lines.js';

interface FrameProps {
  label: string;
  children: ReactNode;
}

/** A text as it is written, in a box that scrolls. */
export const TextView = ({ label, children }: FrameProps) => (
  <section
    aria-label={label}
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
    tabIndex={0}
    className="relative max-h-120 overflow-y-auto rounded-md bg-fill px-3 py-2 font-mono text-xs wrap-anywhere whitespace-pre-wrap select-text"
  >
    {children}
  </section>
);

const looks = {
  same: { sign: ' ', element: 'p', look: '' },
  added: { sign: '+', element: 'ins', look: 'bg-ok-soft text-ok-ink' },
  removed: { sign: '−', element: 'del', look: 'bg-bad-soft text-bad-ink' },
} as const;

/** What has changed in a text: `<Comparison label={…} lines={compareLines(before, after)} />`. */
export const Comparison = ({ label, lines }: { label: string; lines: readonly ComparedLine[] }) => (
  <TextView label={label}>
    {foldLines(lines).map((line, index) =>
      typeof line === 'number' ? (
        <p key={`${index}`} className="pl-4 text-ink-3">
          {t('{count} unchanged lines', { count: line })}
        </p>
      ) : (
        <Line key={`${index}`} {...line} />
      ),
    )}
  </TextView>
);

function Line({ change, text }: ComparedLine) {
  const { sign, element: Element, look } = looks[change];
  return (
    <Element className={classes('-mx-3 flex gap-2 px-3 no-underline', look)}>
      <span aria-hidden className="select-none">
        {sign}
      </span>
      <span className="min-w-0 flex-1">{text || ' '}</span>
    </Element>
  );
}
