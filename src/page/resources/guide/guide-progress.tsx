import { CircleCheck } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { classes } from '../../shared/kit/classes.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { useActive } from '../../shared/use-active.js';
import { GuideActions } from './guide-actions.js';
import { GuideStages } from './guide-stages.js';
import { statusOf } from './guide-state.js';
import { OpenGuide } from './open-guide.js';
import { TrialResults } from './trial-results.js';

interface Props {
  api: Bridge;
  id: string;
  onLeave: () => void;
}

/** How far one guide has come, and the way on. */
export function GuideProgress({ api, id, onLeave }: Props) {
  const [open] = useState(() => new OpenGuide(api, id));
  const active = useActive();
  useEffect(() => (active ? open.start() : undefined), [open, active]);
  const { guide, unread, busy, error, notice } = useStore(open, (state) => state);
  const isComplete = guide?.view.status === 'complete';
  return (
    <FocusKeeper aria-label={t('Setup progress')} className="grid gap-4 outline-0">
      {guide && (
        <>
          <div>
            <p className="font-semibold wrap-anywhere">{guide.view.setup.task}</p>
            <p role="status" className={classes('text-pretty', isComplete ? 'text-ok-ink' : 'text-ink-2')}>
              {isComplete && <CircleCheck aria-hidden className="mr-1.5 mb-0.5 inline size-4" strokeWidth={1.75} />}
              {statusOf(guide.view)}
            </p>
            {guide.view.activity && <p className="text-pretty text-ink-2">{guide.view.activity}</p>}
          </div>
          <GuideStages open={open} guide={guide} />
          <GuideActions open={open} guide={guide} />
          <TrialResults open={open} guide={guide} />
        </>
      )}
      {notice && <Notice tone="info">{notice}</Notice>}
      {(error || unread) && <Notice tone="bad">{error || unread}</Notice>}
      <Button className="-ml-2 justify-self-start" busy={busy} onClick={onLeave}>
        {t('All setup guides')}
      </Button>
    </FocusKeeper>
  );
}
