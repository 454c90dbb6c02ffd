import { Check, Copy } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { useUiLocale } from '../language/locale.js';
import { t } from '../language/translate.js';
import { useCopy } from '../use-copy.js';

/** Long lines scroll, so that code keeps its shape. */
export function CodeBlock({ children }: { children?: ReactNode }) {
  useUiLocale();
  const code = useRef<HTMLPreElement>(null);
  const [feedback, copy] = useCopy();
  const label = { copied: t('Code copied'), failed: t('Copy failed') };
  const Icon = feedback === 'copied' ? Check : Copy;
  return (
    <div className="relative rounded-lg bg-fill">
      <pre ref={code} className="overflow-x-auto py-2.5 pr-10 pl-3 print:wrap-anywhere print:whitespace-pre-wrap">
        {children}
      </pre>
      <button
        type="button"
        aria-label={t('Copy code')}
        title={t('Copy code')}
        onClick={() => void copy(code.current?.textContent?.trimEnd() ?? '')}
        className="absolute top-1.5 right-1.5 grid size-7 place-items-center rounded-md bg-fill text-ink-3 hover:bg-fill-strong hover:text-ink print:hidden"
      >
        <Icon aria-hidden className="size-4" strokeWidth={1.75} />
      </button>
      <span role="status" className={feedback === 'failed' ? 'block px-3 pb-2 text-xs text-bad-ink' : 'sr-only'}>
        {feedback && label[feedback]}
      </span>
    </div>
  );
}
