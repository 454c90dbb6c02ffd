/*
 * Draws the row of buttons for a result and picks them by what it is: a file or a preview, an
 * Office document or something the page can show, saved or not. The work itself is done by the
 * result and viewer objects passed in; this component only decides what is offered and when it is
 * disabled.
 */
import { ExternalLink, Maximize2, Minimize2, Pencil, Save } from 'lucide-react';
import { isOfficePath } from '../../contracts/outputs/output-result.js';
import { CopyTextButton } from '../shared/copy-text-button.js';
import { Button } from '../shared/kit/button.js';
import { t } from '../shared/language/translate.js';
import type { ResultSource } from './describe-result.js';
import type { Result } from './use-result.js';
import type { useViewer } from './use-viewer.js';

interface Props extends ResultSource {
  copyable?: boolean;
  result: Result;
  viewer: ReturnType<typeof useViewer>;
  /**
   * Called once the viewer has been told to collapse.
   */
  onRefine: () => void;
}

/** What can be done with a result, apart from reading it. */
export function ResultActions({ output, preview, copyable, result, viewer, onRefine }: Props) {
  // An empty text, as with a document the page does not read, disables refining and hides the
  // copying of text.
  const { kind, text, receipt, busy, save, saveAs, open } = result;
  const { button, isExpanded, expand, collapse } = viewer;
  // Set only for a published Office file, which gets Open and Save as in place of the button that
  // expands the card.
  const document = output && isOfficePath(output.path) ? output.path : undefined;
  return (
    <div className="flex flex-wrap items-center gap-1">
      {copyable && text && <CopyTextButton text={text} label={t('Copy result')} />}
      {copyable && output && kind === 'other' && <CopyTextButton text={output.path} label={t('Copy file path')} />}
      {document ? (
        <>
          <Button look="line" icon={ExternalLink} busy={busy} onClick={() => void open(document)}>
            {t('Open')}
          </Button>
          <Button icon={Save} busy={busy} onClick={() => void saveAs(document)}>
            {t('Save as')}
          </Button>
        </>
      ) : (
        <Button
          ref={button}
          look="line"
          icon={isExpanded ? Minimize2 : Maximize2}
          aria-expanded={isExpanded}
          onClick={isExpanded ? collapse : expand}
        >
          {isExpanded ? t('Close') : t('Expand view')}
        </Button>
      )}
      {preview && !receipt && (
        <Button icon={Save} busy={busy} onClick={() => void save()}>
          {busy ? t('Saving…') : t('Save to Output')}
        </Button>
      )}
      <Button
        icon={Pencil}
        disabled={!text}
        onClick={({ currentTarget }) => {
          // The order matters: the viewer closes first, as closing it can move the focus. Then
          // this button takes the focus, and only then is the dialog asked for.
          collapse();
          currentTarget.focus(); // to which the dialog returns it
          onRefine();
        }}
      >
        {t('Refine result')}
      </Button>
    </div>
  );
}
