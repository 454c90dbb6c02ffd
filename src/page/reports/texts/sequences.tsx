import { Collapsible } from 'radix-ui';
import { Badge } from '../../shared/kit/badge.js';
import { DisclosureMark } from '../../shared/kit/disclosure.js';
import { oneStop } from '../../shared/kit/one-stop.js';
import { usePrinting } from '../../shared/kit/use-printing.js';
import { t } from '../../shared/language/translate.js';
import { Panel } from '../panel.js';
import type { PropsOf } from '../props-of.js';

export const Timeline = ({ title, items }: PropsOf<'Timeline'>) => (
  <Panel name={title ?? t('Timeline')} title={title}>
    <ol className="ms-1 border-s border-line-mid">
      {items.map(({ time, title, description, status, badge }, index) => (
        <li key={index} className="relative pb-4 ps-5 last:pb-0">
          <span
            aria-hidden
            className="absolute top-1.5 -start-1.25 size-2.25 rounded-full border-2 border-line-strong bg-raised"
          />
          <p className="flex flex-wrap items-center gap-x-2 gap-y-1 text-xs text-ink-3">
            <span className="min-w-0 wrap-anywhere tabular-nums">{time}</span>
            {status && <Badge>{status}</Badge>}
            {badge && (
              <span className="rounded-sm border border-line-mid px-1.5 leading-4.5 wrap-anywhere">{badge}</span>
            )}
          </p>
          <p className="font-medium wrap-anywhere">{title}</p>
          {description && <p className="max-w-160 wrap-anywhere whitespace-pre-line text-ink-2">{description}</p>}
        </li>
      ))}
    </ol>
  </Panel>
);

export function Accordion({ title, items }: PropsOf<'Accordion'>) {
  const isPrinting = usePrinting();
  return (
    <Panel name={title ?? t('Details')} title={title}>
      <div ref={oneStop} className="divide-y divide-line rounded-md border border-line">
        {items.map(({ title, subtitle, badge, content, defaultOpen }, index) => (
          <Collapsible.Root key={index} defaultOpen={defaultOpen} data-row={index}>
            <Collapsible.Trigger className="group flex min-h-9 w-full items-center gap-2 px-3 py-1.5 text-start -outline-offset-2 hover:bg-fill">
              <DisclosureMark className="size-4 text-ink-3" />
              <span className="min-w-0 flex-1 wrap-anywhere">
                <span className="font-medium">{title}</span>
                {subtitle && <span className="text-xs text-ink-3"> {subtitle}</span>}
              </span>
              {badge && (
                <span className="max-w-1/2 rounded-sm bg-fill px-1.5 py-0.5 text-xs font-medium wrap-anywhere text-ink-2">
                  {badge}
                </span>
              )}
            </Collapsible.Trigger>
            <Collapsible.Content forceMount={isPrinting || undefined} className="border-t border-line px-3 py-2.5 ps-9">
              <p className="max-w-160 wrap-anywhere whitespace-pre-line text-ink-2">{content}</p>
            </Collapsible.Content>
          </Collapsible.Root>
        ))}
      </div>
    </Panel>
  );
}
