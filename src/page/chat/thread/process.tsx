import { memo } from 'react';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import type { ChatMessage } from '../store/chat-message.js';
import { SideDisclosure } from './side-disclosure.js';
import { Thinking } from './thinking.js';

/** A step that only called a tool has nothing to show: the line about the call follows it. */
const hasContent = ({ text, thinking, truncated }: ChatMessage): boolean =>
  Boolean(text || thinking?.trim() || truncated);

/** The steps that led to a reply. */
export const Process = memo(({ steps }: { steps: readonly ChatMessage[] }) => {
  useUiLocale();
  const shown = steps.filter(hasContent);
  if (!shown.length) return null;
  return (
    <SideDisclosure title={`${t('Execution process')} · ${shown.length}`}>
      <ol className="grid grid-cols-1 gap-1">
        {shown.map((step) => (
          <Step key={step.id} step={step} />
        ))}
      </ol>
    </SideDisclosure>
  );
});

const Step = memo(({ step }: { step: ChatMessage }) => {
  useUiLocale();
  const { text, activity, thinking, thinkingTruncated, truncated } = step;
  return (
    <li className="flex flex-wrap items-center [&_button]:-ml-2 [contain-intrinsic-height:auto_20px] [content-visibility:auto]">
      <Thinking text={thinking} truncated={thinkingTruncated} />
      {text && <p className="basis-full wrap-anywhere whitespace-pre-wrap tabular-nums">{activity ? t(text) : text}</p>}
      {truncated && <p className="text-xs text-ink-3">{t('Content incomplete')}</p>}
    </li>
  );
});
