import { CircleAlert, CircleCheck, Info, type LucideIcon, MessageSquare, TriangleAlert } from 'lucide-react';
import { classes } from '../../shared/kit/classes.js';
import { t } from '../../shared/language/translate.js';
import { ExternalLink } from '../../shared/markdown/external-link.js';
import type { PropsOf } from '../props-of.js';

export const Text = ({ text }: PropsOf<'Text'>) => (
  <p className="max-w-160 text-md wrap-anywhere whitespace-pre-wrap">{text}</p>
);

type Tone = PropsOf<'Callout'>['tone'];
export const tones: Record<Tone, { icon: LucideIcon; look: string }> = {
  info: { icon: Info, look: 'bg-accent-soft text-accent-ink' },
  success: { icon: CircleCheck, look: 'bg-ok-soft text-ok-ink' },
  warning: { icon: TriangleAlert, look: 'bg-warn-soft text-warn-ink' },
  critical: { icon: CircleAlert, look: 'bg-bad-soft text-bad-ink' },
  neutral: { icon: MessageSquare, look: 'bg-fill text-ink-2' },
};

export function Callout({ title, text, tone }: PropsOf<'Callout'>) {
  const { icon: Icon, look } = tones[tone];
  return (
    <aside
      aria-label={title ?? t('Callout')}
      data-tone={tone}
      className={classes('flex min-w-0 gap-2.5 rounded-lg px-4 py-3', look)}
    >
      <Icon aria-hidden className="mt-0.75 size-4 shrink-0" strokeWidth={1.75} />
      <div className="min-w-0 text-md wrap-anywhere">
        {title && <p className="font-semibold">{title}</p>}
        <p className="max-w-160 whitespace-pre-line text-ink">{text}</p>
      </div>
    </aside>
  );
}

export const Evidence = ({ label, reference, observedAt, note }: PropsOf<'Evidence'>) => (
  <aside
    aria-label={t('Evidence')}
    className="grid min-w-0 content-start gap-1 border-s-2 border-line-mid py-0.5 ps-3 wrap-anywhere"
  >
    <p className="font-semibold">{label}</p>
    <p className="whitespace-pre-wrap">
      <ReportReference reference={reference} />
    </p>
    {observedAt && (
      <p className="text-xs text-ink-3">
        {t('Observed:')} {observedAt}
      </p>
    )}
    {note && <p className="max-w-160 whitespace-pre-line text-ink-2">{note}</p>}
  </aside>
);

/** Each address of the web in it is a link; all else stays as it is written. */
const ReportReference = ({ reference }: { reference: string }) =>
  reference.split(/(\s+)/).map((run, index) => (
    <ExternalLink key={index} href={run}>
      {run}
    </ExternalLink>
  ));
