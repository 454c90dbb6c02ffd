import { localTime } from '../../shared/local-time.js';
import { LongMarkdown } from './long-text.js';

/** As each run of a scheduled task writes it: facts, a hint for agents, and then the answer. */
const layout = /^# Scheduled result\n\n((?:[A-Z][\w ]*: [^\n]*\n)+)\n[^\n]*\n\n## Retained Agent result\n\n(.*)$/s;
const instant = /\b\d{4}-\d\d-\d\dT[\d:.]+Z/g;

export const isScheduledResult = (text: string): boolean => layout.test(text);

/** People want the answer first. */
export function ScheduledResult({ text }: { text: string }) {
  const [, facts = '', answer = ''] = layout.exec(text) ?? [];
  return (
    <div className="grid gap-4">
      <LongMarkdown text={answer} />
      <p className="border-t border-line pt-3 text-xs wrap-anywhere whitespace-pre-line text-ink-3">
        {facts.replace(instant, localTime).trim()}
      </p>
    </div>
  );
}
