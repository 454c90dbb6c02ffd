import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { type Guide, stepsOf } from './guide-state.js';
import type { OpenGuide } from './open-guide.js';

/** What the user can do about the guide as a whole. The way on is the first, and stands out. */
export function GuideActions({ open, guide }: { open: OpenGuide; guide: Guide }) {
  const navigation = useScreenNavigation();
  const busy = useStore(open, (state) => state.busy);
  const isReviewed = useStore(open, (state) => state.preview !== '');
  const { isActive, canTry, canSkip, canFinish, canResume, canCancel } = stepsOf(guide);
  const { agentId, task, connectionId } = guide.view.setup;
  const tryTask = () =>
    open.act(async () => {
      await navigation?.startTrial(agentId, task, [connectionId]);
    });
  return (
    <div className="flex flex-wrap gap-2">
      {canFinish && (
        <Button look="solid" size="md" busy={busy} onClick={() => open.decide({ action: 'finish' })}>
          {t('Save and enable setup')}
        </Button>
      )}
      {canTry && (
        <>
          <Button look={canFinish || isReviewed ? 'line' : 'solid'} size="md" busy={busy} onClick={tryTask}>
            {t('Try the task')}
          </Button>
          <Button look="line" size="md" busy={busy} onClick={open.findTrials}>
            {t('Refresh trial results')}
          </Button>
        </>
      )}
      {canSkip && (
        <Button size="md" busy={busy} onClick={() => open.decide({ action: 'skip-result' })}>
          {t('Skip task trial (unverified)')}
        </Button>
      )}
      {!isActive && (
        <Button
          look={guide.view.status === 'complete' ? 'line' : 'solid'}
          size="md"
          busy={busy}
          disabled={!canResume}
          onClick={() => open.decide({ action: 'resume' })}
        >
          {t('Resume setup and recheck')}
        </Button>
      )}
      {isActive && (
        <Button size="md" busy={busy} onClick={() => open.decide({ action: 'pause' })}>
          {t('Pause setup')}
        </Button>
      )}
      {canCancel && (
        <Button size="md" busy={busy} onClick={() => open.decide({ action: 'cancel' })}>
          {t('Cancel setup')}
        </Button>
      )}
    </div>
  );
}
