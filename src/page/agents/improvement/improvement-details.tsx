import { useMemo } from 'react';
import { Badge } from '../../shared/kit/badge.js';
import { compareLines } from '../../shared/kit/compare-lines.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Comparison, TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import type { ImprovementDetails as Details } from './improvement-history.js';
import { summarizeTextDiff } from './text-diff.js';
import { formatChangedTarget } from './wording.js';

/** What a change does, in words first, then line by line. */
export const ImprovementDetails = ({ details, summary }: { details: Details; summary: string }) => (
  <div className="grid gap-3 border-t border-line pt-3">
    <p className="text-pretty wrap-anywhere whitespace-pre-line">{summary}</p>
    <p className="text-pretty text-ink-2">
      {t('Review the behavior described above. The original instructions below are optional technical details.')}
    </p>
    <Disclosure open title={t('Technical details (optional)')}>
      <div className="grid gap-4">
        {details.fields.map(({ field, before, after }) => (
          <ChangedTarget key={field} name={field} before={textOf(before)} after={textOf(after)} />
        ))}
        {details.resources.map(({ path, before, after }) => (
          <ChangedTarget key={path} name={path} before={before} after={after} />
        ))}
      </div>
    </Disclosure>
    {details.trialPrompt && (
      <div className="grid gap-1 rounded-md bg-fill px-3 py-2">
        <p className="font-medium">{t('Proposed trial — review before running')}</p>
        <p className="wrap-anywhere whitespace-pre-line">{details.trialPrompt}</p>
      </div>
    )}
  </div>
);

/** A setting that a version does not have is missing, as a file can be. */
function textOf(value: unknown): string | null {
  if (value === undefined) return null;
  return typeof value === 'string' ? value : JSON.stringify(value, null, 2);
}

const kinds = {
  added: () => t('Newly added'),
  removed: () => t('Removed'),
  modified: () => t('Updated content'),
} as const;

function ChangedTarget({ name, before, after }: { name: string; before: string | null; after: string | null }) {
  const { kind, addedLines, removedLines } = summarizeTextDiff(before, after);
  const lines = useMemo(() => compareLines(before ?? '', after ?? ''), [before, after]);
  return (
    <section aria-label={formatChangedTarget(name)} className="grid gap-2">
      <header className="flex flex-wrap items-center gap-2">
        <h4 className="font-medium wrap-anywhere">{formatChangedTarget(name)}</h4>
        <Badge>{kinds[kind]()}</Badge>
      </header>
      {addedLines.length > 0 && (
        <Lines title={`+ ${t('Added or updated highlights')}`} lines={addedLines} look="bg-ok-soft text-ok-ink" />
      )}
      {removedLines.length > 0 && (
        <Lines
          title={`− ${t('Previous content replaced or removed')}`}
          lines={removedLines}
          look="bg-bad-soft text-bad-ink"
        />
      )}
      <Comparison label={t('Changes in {v0}', { v0: formatChangedTarget(name) })} lines={lines} />
      <Disclosure title={`${t('View full text before & after')} (${name})`}>
        <div className="grid gap-2">
          <p className="font-medium">{t('Before')}</p>
          <TextView label={t('Before')}>{before ?? t('(absent)')}</TextView>
          <p className="font-medium">{t('After')}</p>
          <TextView label={t('After')}>{after ?? t('(removed)')}</TextView>
        </div>
      </Disclosure>
    </section>
  );
}

const Lines = ({ title, lines, look }: { title: string; lines: readonly string[]; look: string }) => (
  <div className={`grid gap-1 rounded-md px-3 py-2 text-xs ${look}`}>
    <p className="font-medium">{title}</p>
    <ul className="grid list-disc gap-0.5 pl-4">
      {lines.map((line, index) => (
        <li key={`${index}`} className="wrap-anywhere">
          {line}
        </li>
      ))}
    </ul>
  </div>
);
