import { ChartColumn, File, FileText, Globe } from 'lucide-react';
import { useState } from 'react';
import { classes } from '../shared/kit/classes.js';
import { Field, TextArea } from '../shared/kit/field.js';
import { useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import type { Parts } from '../shared/parts.js';
import type { ResultSource } from './describe-result.js';
import { RefineDialog } from './refine-dialog.js';
import { refinePrompt } from './refine-prompt.js';
import { ResultActions } from './result-actions.js';
import { ResultContent } from './result-content.js';
import { shortOf, statusOf } from './result-texts.js';
import type { PreviewOwner } from './save-preview.js';
import { SavedFileDetails } from './saved-file-details.js';
import { type Result, useResult } from './use-result.js';
import { useViewer } from './use-viewer.js';
import { Viewer } from './viewer.js';

type Props = Omit<Parts['OutputCard'], 'output'> & ResultSource & PreviewOwner;

/** One result of an agent: a file that was published, or a preview that can be saved. It can fill the window. */
export function ResultCard(props: Props) {
  useUiLocale();
  const viewer = useViewer();
  const result = useResult(props, viewer.frame);
  const [isRefining, setRefining] = useState(false);
  const [followup, setFollowup] = useState('');
  const { compact = false, onFollowup, onOpen } = props;
  const { title, text, receipt, error } = result;
  const isShort = compact && !viewer.isExpanded;
  // What was looked at once stays as it was left. Until then, thirty reports in a conversation cost nothing.
  const [isBuilt, setBuilt] = useState(!isShort);
  if (!isShort && !isBuilt) setBuilt(true);

  const followUp = (prompt: string) => {
    if (!onFollowup) return setFollowup(prompt);
    viewer.collapse();
    onFollowup(prompt);
  };
  return (
    <Viewer viewer={viewer} title={title}>
      <section
        aria-label={receipt ? t('Saved result') : t('Unsaved preview')}
        className={classes('flex flex-col gap-3', viewer.isExpanded ? 'h-full px-6 py-4' : 'p-3')}
      >
        <header className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <KindIcon {...result} />
          <div className="min-w-48 flex-1">
            <p className="text-xs text-ink-3">{statusOf(props, receipt)}</p>
            <p className="font-semibold text-pretty wrap-anywhere">{title}</p>
            {isShort && <p className="line-clamp-2 text-xs text-pretty wrap-anywhere text-ink-2">{shortOf(result)}</p>}
          </div>
          <ResultActions {...props} result={result} viewer={viewer} onRefine={() => setRefining(true)} />
        </header>
        {error && (
          <p role="alert" className="text-pretty wrap-anywhere text-bad-ink">
            {error}
          </p>
        )}
        {isBuilt && (
          <div
            hidden={isShort}
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
            tabIndex={0}
            className={classes('overflow-y-auto -outline-offset-2', viewer.isExpanded ? 'min-h-0 flex-1' : 'max-h-128')}
          >
            <ResultContent {...props} result={result} onFollowup={followUp} />
          </div>
        )}
        {followup && (
          <Field label={t('Copy this question into chat')}>
            <TextArea aria-label={t('Result follow-up')} readOnly rows={4} value={followup} />
          </Field>
        )}
        {receipt && !isShort && (
          <SavedFileDetails
            receipt={receipt}
            onOpen={
              onOpen &&
              (() => {
                viewer.collapse();
                onOpen(receipt.path, receipt.sha256);
              })
            }
          />
        )}
      </section>
      {isRefining && (
        <RefineDialog
          act={onFollowup ? t('Add to message') : t('Prepare follow-up')}
          onRefine={(change) => followUp(refinePrompt(receipt, text, change))}
          onClose={() => setRefining(false)}
        />
      )}
    </Viewer>
  );
}

const icons = { report: ChartColumn, html: Globe, markdown: FileText, plain: FileText, other: File } as const;

function KindIcon({ kind }: Pick<Result, 'kind'>) {
  const Icon = icons[kind];
  return (
    <span aria-hidden className="grid size-9 place-items-center rounded-md bg-accent-soft text-accent-ink">
      <Icon className="size-4" strokeWidth={1.75} />
    </span>
  );
}
