import { useEffect, useMemo, useRef } from 'react';
import { t } from '../../shared/language/translate.js';
import { SafeHtml, safeHtmlPreview } from '../../shared/safe-html.js';
import { layOnSheets } from './sheets.js';

/** An A4 sheet between its margins, which `styles.css` gives it. */
const SHEET = { width: 718, height: 1_046.93 };

/** A file in HTML. What is printed is a page of its own. */
export const HtmlPage = ({ html }: { html: string }) => (
  <div className="grid min-h-96 flex-1 [page:sheets] print:block">
    <SafeHtml
      html={html}
      title={t('HTML report preview')}
      className="h-full w-full rounded-md border border-line print:hidden"
    />
    <Paper html={html} />
  </div>
);

/**
 * The page for paper. Nobody sees into the frame for the window, but this one can be measured. It has nothing that
 * could be used: no program, no link that opens.
 */
function Paper({ html }: { html: string }) {
  const page = useMemo(() => safeHtmlPreview(html), [html]);
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => {
    const lay = () => {
      const content = frame.current?.contentDocument;
      if (!content) return;
      if (content.readyState === 'loading' || !content.body?.hasChildNodes()) {
        content.open(); // a long page takes the browser seconds, unless it is written at once
        content.write(page);
        content.close();
      }
      frame.current?.style.setProperty('--paper-height', `${layOnSheets(content, SHEET)}px`);
    };
    window.addEventListener('beforeprint', lay);
    return () => window.removeEventListener('beforeprint', lay);
  }, [page]);
  return (
    <iframe
      ref={frame}
      title="Paper"
      aria-hidden
      tabIndex={-1}
      srcDoc={page}
      sandbox="allow-same-origin"
      className="invisible fixed top-0 left-0 h-0 print:visible print:static print:block print:h-(--paper-height)"
      style={{ width: SHEET.width, colorScheme: 'light', backgroundColor: 'white' }}
    />
  );
}
