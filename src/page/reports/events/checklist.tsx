import { useState } from 'react';
import { Badge } from '../../shared/kit/badge.js';
import { classes } from '../../shared/kit/classes.js';
import { oneStop } from '../../shared/kit/one-stop.js';
import { t } from '../../shared/language/translate.js';
import { Panel } from '../panel.js';
import type { PropsOf } from '../props-of.js';

/** What the person ticks here stays here. */
export function Checklist({ title, description, items }: PropsOf<'Checklist'>) {
  const [ticks, setTicks] = useState(() => items.map(({ checked }) => checked));
  const status = (
    <p role="status" className="text-xs text-ink-3 tabular-nums">
      {ticks.filter(Boolean).length} {t('of')} {items.length} {t('completed')}
    </p>
  );
  return (
    <Panel name={title ?? t('Checklist')} title={title} aside={status}>
      {description && (
        <p className="max-w-160 text-pretty wrap-anywhere whitespace-pre-line text-ink-2">{description}</p>
      )}
      <ul ref={oneStop} className="grid gap-1.5">
        {items.map(({ label, status, detail }, index) => {
          const isDone = ticks[index] ?? false;
          return (
            <li key={index} data-row={index}>
              <label className="flex items-start gap-2.5 rounded-md border border-line px-3 py-2 hover:bg-fill">
                <input
                  type="checkbox"
                  aria-label={label}
                  checked={isDone}
                  onChange={({ target }) => setTicks(ticks.with(index, target.checked))}
                  className="mt-0.5 size-4 shrink-0 accent-accent"
                />
                <span className="min-w-0 flex-1 wrap-anywhere">
                  <span className={classes(isDone ? 'text-ink-3 line-through' : 'font-medium')}>{label}</span>
                  {detail && <span className="block text-xs whitespace-pre-line text-ink-3">{detail}</span>}
                </span>
                {status && <Badge>{status}</Badge>}
              </label>
            </li>
          );
        })}
      </ul>
    </Panel>
  );
}
