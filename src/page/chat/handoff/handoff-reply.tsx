import { useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { Markdown } from '../../shared/markdown/markdown.js';

/** The beginning of what a specialist has answered, or all of it. */
export function HandoffReply({ text }: { text: string }) {
  const [isExpanded, setExpanded] = useState(false);
  const [isCut, setCut] = useState(false);
  const reply = useRef<HTMLDivElement>(null);
  // The text alone decides, and the width that it has.
  useLayoutEffect(() => {
    const element = reply.current;
    if (!element || isExpanded) return;
    const measure = () => setCut(element.scrollHeight > element.clientHeight + 1);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    if (element.firstElementChild) observer.observe(element.firstElementChild); // its words may come later
    return () => observer.disconnect();
  }, [text, isExpanded]);

  return (
    <div>
      <div
        ref={reply}
        data-expanded={isExpanded || undefined}
        className="max-h-27.5 overflow-hidden data-expanded:max-h-90 data-expanded:cursor-auto data-expanded:overflow-y-auto"
      >
        <Markdown text={text} />
      </div>
      {(isCut || isExpanded) && (
        <Button size="xs" aria-expanded={isExpanded} onClick={() => setExpanded(!isExpanded)} className="-ml-1.5">
          {isExpanded ? t('Collapse response') : t('Expand response')}
        </Button>
      )}
    </div>
  );
}
