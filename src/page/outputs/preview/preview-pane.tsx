import { FileSearch } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import { shownPath } from '../../../contracts/file-name.js';
import type { Bridge } from '../../shared/bridge.js';
import { Empty } from '../../shared/kit/empty.js';
import { Notice } from '../../shared/kit/notice.js';
import { Skeleton } from '../../shared/kit/skeleton.js';
import { t } from '../../shared/language/translate.js';
import { PreviewContent } from './preview-content.js';
import type { PreviewView } from './use-preview.js';

interface Props {
  ref?: Ref<HTMLElement>;
  api: Bridge;
  path: string | undefined;
  view: PreviewView;
  /** Of the version that the user expects to see. */
  expectedSha?: string | undefined;
  /** Buttons for the file. */
  actions?: ReactNode;
  onFollowup?: ((prompt: string) => void) | undefined;
}

/** One file, with what can be done with it. */
export function PreviewPane({ ref, api, path, view, expectedSha, actions, onFollowup }: Props) {
  const { preview, error } = view;
  const isOther = expectedSha !== undefined && preview !== undefined && preview.sha256 !== expectedSha;
  return (
    <section
      ref={ref}
      aria-label={t('File preview')}
      className="flex min-h-0 min-w-0 flex-1 flex-col gap-3 print:block"
    >
      {path ? (
        <header className="grid gap-1 print:hidden">
          <h2 className="font-medium wrap-anywhere">{shownPath(path)}</h2>
          {actions && <div className="-ml-2 flex flex-wrap items-center gap-1">{actions}</div>}
        </header>
      ) : (
        <Empty icon={FileSearch} title={t('Select a file to preview.')} />
      )}
      {isOther && (
        <Notice tone="info">
          {t('This file has a newer or externally modified version. Showing the current saved file.')}
        </Notice>
      )}
      {error && <Notice tone="bad">{error}</Notice>}
      {path && !preview && !error && <Skeleton label={t('Loading preview…')} rows={6} />}
      {preview && (
        <div
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
          tabIndex={0}
          className="flex min-h-0 flex-1 flex-col gap-2 overflow-y-auto -outline-offset-2 select-text print:block print:overflow-visible"
        >
          <PreviewContent api={api} preview={preview} onFollowup={onFollowup} />
        </div>
      )}
    </section>
  );
}
