import { intoView } from '../../shared/kit/into-view.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import type { SkillDesk } from './skill-desk.js';
import { testStatuses } from './skill-status.js';

/** What the last action came to. */
export function ActionNotes({ desk }: { desk: SkillDesk }) {
  const error = useStore(desk, (state) => state.error);
  const notice = useStore(desk, (state) => state.notice);
  const result = useStore(desk, (state) => state.testResult);
  if (!error && !notice && !result) return null;
  return (
    <div ref={intoView} className="grid scroll-my-4 gap-2">
      {error && <Notice tone="bad">{error}</Notice>}
      {notice && <Notice tone="ok">{t(notice)}</Notice>}
      {result && (
        <Notice tone={testStatuses[result.status].tone}>
          {t('Skill test result (Low Profile): {status}', { status: t(testStatuses[result.status].label) })}
          {` — ${result.summary}`}
        </Notice>
      )}
    </div>
  );
}
