import { Maximize2, Minimize2, Pencil, Save } from 'lucide-react';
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
  onRefine: () => void;
}

/** What can be done with a result, apart from reading it. */
export function ResultActions({ output, preview, copyable, result, viewer, onRefine }: Props) {
  const { kind, text, receipt, busy, save, saveAs } = result;
  const { button, isExpanded, expand, collapse } = viewer;
  return (
    <div className="flex flex-wrap items-center gap-1">
      {copyable && text && <CopyTextButton text={text} label={t('Copy result')} />}
      {copyable && output && kind === 'other' && <CopyTextButton text={output.path} label={t('Copy file path')} />}
      <Button
        ref={button}
        look="line"
        icon={isExpanded ? Minimize2 : Maximize2}
        aria-expanded={isExpanded}
        onClick={isExpanded ? collapse : expand}
      >
        {isExpanded ? t('Close') : t('Expand view')}
      </Button>
      {output && isOfficePath(output.path) && (
        <Button icon={Save} busy={busy} onClick={() => void saveAs(output.path)}>
          {t('Save as')}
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
