import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { MAX_SAVED_UI_REPORT_CHARS, parseUiReport, type UiReportSchema } from '../../contracts/reports/ui-report.js';
import { isRightToLeft } from '../../contracts/writing-direction.js';
import { Disclosure } from '../shared/kit/disclosure.js';
import { Field, TextArea } from '../shared/kit/field.js';
import { intoView } from '../shared/kit/into-view.js';
import { Notice } from '../shared/kit/notice.js';
import { useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import { ExternalLink } from '../shared/markdown/external-link.js';
import type { ReportProps } from '../shared/parts.js';
import { ElementView } from './element-view.js';
import { locationPrompt, nodePrompt, selectionPrompt } from './followups.js';
import { type ReportHost, ReportHostContext } from './report-host.js';
import { TableModel } from './tables/table-model.js';

const MAX_SHOWN_CHARS = 32_000;

export function InteractiveReport({ text, path, sha, viewKey = `${path}:${sha}`, onFollowup, ...rest }: ReportProps) {
  useUiLocale();
  const report = useMemo(() => reportIn(text), [text]);
  const source = `${path}:${sha}:${text}`;
  const [draft, setDraft] = useState({ source, prompt: '', round: 0 });
  if (!report) return <InvalidReport text={text} />;
  return (
    <section
      data-report
      aria-label={t('Interactive report')}
      dir={isRightToLeft(report.title) ? 'rtl' : 'ltr'}
      className="@container mx-auto grid w-full max-w-320 grid-cols-1 gap-4 print:flex print:min-w-225 print:flex-col [print-color-adjust:exact] [&_a]:text-accent-ink [&_a]:underline"
    >
      <Header report={report} />
      <Elements
        key={`${viewKey}:${text}`}
        report={report}
        path={path}
        sha={sha}
        onFollowup={onFollowup ?? ((prompt) => setDraft(({ round }) => ({ source, prompt, round: round + 1 })))}
        {...rest}
      />
      {draft.source === source && draft.prompt && (
        <div key={draft.round} ref={intoView}>
          <Field label={t('Copy this question into chat')}>
            <TextArea aria-label={t('Report follow-up')} readOnly rows={6} value={draft.prompt} />
          </Field>
        </div>
      )}
    </section>
  );
}

function reportIn(text: string): UiReportSchema | undefined {
  try {
    return parseUiReport(text, MAX_SAVED_UI_REPORT_CHARS);
  } catch {
    return undefined; // what is wrong was written for the agent
  }
}

const InvalidReport = ({ text }: { text: string }) => (
  <div className="grid gap-3">
    <Notice tone="bad">
      {t('This interactive report is invalid or uses an unsupported version. Its content has not been executed.')}
    </Notice>
    <Disclosure title={t('View saved text')}>
      <pre className="font-mono text-xs wrap-anywhere whitespace-pre-wrap">{text.slice(0, MAX_SHOWN_CHARS)}</pre>
    </Disclosure>
  </div>
);

const Header = ({ report: { title, source } }: { report: UiReportSchema }) => (
  <header className="grid gap-1">
    <p className="text-xs text-ink-3">{t('Interactive report · POC')}</p>
    <h2 className="text-xl font-semibold text-balance wrap-anywhere">{title}</h2>
    <p className="text-ink-2 wrap-anywhere">
      {t('Source:')} {source.label} · <ExternalLink href={source.reference}>{source.reference}</ExternalLink>
    </p>
    {source.sample && (
      <div className="mt-1 justify-self-start">
        <Notice tone="warn">{t('Sample data — synthetic records, not live observations.')}</Notice>
      </div>
    )}
  </header>
);

interface ElementsProps extends Pick<ReportProps, 'api' | 'path' | 'sha' | 'saved'> {
  report: UiReportSchema;
  onFollowup: (prompt: string) => void;
}

/** The elements, and all that a person does to them. */
function Elements({ report: parsed, api, path, sha, saved = true, onFollowup }: ElementsProps) {
  const [report] = useState(parsed); // another one comes with another key
  const latest = useRef({ asked: { report, path, sha, saved }, onFollowup });
  useLayoutEffect(() => {
    latest.current = { asked: { report, path, sha, saved }, onFollowup };
  });
  const [tables] = useState(() => tablesOf(report));
  const host = useMemo<ReportHost>(() => {
    const ask = (write: (asked: typeof latest.current.asked) => string) =>
      latest.current.onFollowup(write(latest.current.asked));
    return {
      api,
      tables,
      askAboutEvents: (ids) => ask((asked) => selectionPrompt(asked, ids)),
      askAboutRows: (ids, table) => ask((asked) => selectionPrompt(asked, ids, table)),
      askAboutLocation: (id, map, intent) => ask((asked) => locationPrompt(asked, id, map, intent)),
      askAboutNode: (id, graph) => ask((asked) => nodePrompt(asked, id, graph)),
    };
  }, [api, tables]);
  return (
    <ReportHostContext value={host}>
      <ElementView spec={report.spec} id={report.spec.root} />
    </ReportHostContext>
  );
}

const tablesOf = ({ spec }: UiReportSchema): ReadonlyMap<string, TableModel> =>
  new Map(
    Object.entries(spec.elements).flatMap(([key, element]) =>
      element.type === 'DataTable' ? [[key, new TableModel(element.props)]] : [],
    ),
  );
