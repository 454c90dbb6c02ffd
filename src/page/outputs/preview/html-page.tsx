import { useMemo, useState } from 'react';
import { t } from '../../shared/language/translate.js';
import { SafeHtml, safeHtmlPreview } from '../../shared/safe-html.js';

/** A sheet of paper between its margins. */
const PAPER_WIDTH = 718;

/** A file in HTML. On paper its frame is as high as the page in it. */
export function HtmlPage({ html }: { html: string }) {
  const [height, setHeight] = useState(0);
  return (
    <div
      className="grid min-h-96 flex-1 print:h-(--paper-height)"
      style={{ '--paper-height': `${height}px` } as object}
    >
      <SafeHtml
        html={html}
        title={t('HTML report preview')}
        className="h-full w-full rounded-md border border-line print:border-0"
      />
      <Measured html={html} onHeight={setHeight} />
    </div>
  );
}

/**
 * Nobody sees into the frame above. This one can be measured, and has nothing that could be used: no program, no link
 * that opens.
 */
function Measured({ html, onHeight }: { html: string; onHeight: (height: number) => void }) {
  const page = useMemo(() => safeHtmlPreview(html), [html]);
  return (
    <iframe
      title="Paper"
      aria-hidden
      tabIndex={-1}
      srcDoc={page}
      sandbox="allow-same-origin"
      className="invisible fixed top-0 left-0 h-0"
      style={{ width: PAPER_WIDTH }}
      onLoad={({ currentTarget }) => onHeight(currentTarget.contentDocument?.documentElement.scrollHeight ?? 0)}
    />
  );
}
