import { isUiReport } from '../../../contracts/reports/ui-report.js';
import type { Bridge } from '../../shared/bridge.js';
import { ForeignPictures } from '../../shared/images/foreign-pictures.js';
import { t } from '../../shared/language/translate.js';
import { usePart } from '../../shared/parts.js';
import { HtmlPage } from './html-page.js';
import { LongMarkdown, LongPlainText } from './long-text.js';
import { PreviewImage } from './preview-image.js';
import { OFFICE_MIME, type Preview } from './read-preview.js';
import { isScheduledResult, ScheduledResult } from './scheduled-result.js';

interface Props {
  api: Bridge;
  preview: Preview;
  onFollowup: ((prompt: string) => void) | undefined;
}

/** Shows a file as what it is. */
export function PreviewContent({ api, preview, onFollowup }: Props) {
  const InteractiveReport = usePart('InteractiveReport');
  const { path, sha256, mime, text, attribution } = preview;
  if (mime === OFFICE_MIME) {
    return (
      <p className="text-pretty text-ink-2">
        {t('Office preview is not available. Save a copy and open it in a compatible Office application.')}
      </p>
    );
  }
  if (mime === 'text/html') {
    return (
      <>
        <p className="text-xs text-pretty text-ink-3 print:hidden">
          {t('Static HTML preview. Web links open in your browser. Scripts and external resources are disabled.')}
        </p>
        <HtmlPage html={text} />
      </>
    );
  }
  if (mime.startsWith('image/')) return <PreviewImage preview={preview} />;
  const content =
    mime === 'text/markdown' ? (
      <MarkdownFile text={text} />
    ) : isUiReport(path) ? (
      InteractiveReport && <InteractiveReport api={api} text={text} path={path} sha={sha256} onFollowup={onFollowup} />
    ) : (
      <LongPlainText text={text} />
    );
  return <ForeignPictures value={attribution?.connectionSources?.length ? 'ask' : 'load'}>{content}</ForeignPictures>;
}

const MarkdownFile = ({ text }: { text: string }) =>
  isScheduledResult(text) ? <ScheduledResult text={text} /> : <LongMarkdown text={text} />;
