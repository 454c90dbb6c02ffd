import { Button } from '../../shared/kit/button.js';
import { Field } from '../../shared/kit/field.js';
import { intoView } from '../../shared/kit/into-view.js';
import { Select } from '../../shared/kit/select.js';
import { TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import { localTime } from '../../shared/local-time.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { type Guide, stepsOf } from './guide-state.js';
import type { OpenGuide } from './open-guide.js';

/** What the trials of a guide came to. The user looks at one before it counts. */
export function TrialResults({ open, guide }: { open: OpenGuide; guide: Guide }) {
  const navigation = useScreenNavigation();
  const { trials, trial, preview, busy } = useStore(open, (state) => state);
  const { state, agentId } = guide.view.setup;
  const { canFinish } = stepsOf(guide);
  if (trials.length === 0) return null;
  return (
    <div className="grid max-w-140 gap-3">
      {state === 'active' && (
        <>
          <Field label={t('Completed trial')}>
            <Select
              value={trial}
              busy={busy}
              onChange={open.choose}
              choices={[
                { value: '', label: t('Choose a result') },
                ...trials.map(({ id, startedAt }) => ({ value: id, label: localTime(startedAt) })),
              ]}
            />
          </Field>
          <div className="flex flex-wrap gap-2">
            <Button look="line" busy={busy} disabled={!trial} onClick={open.review}>
              {t('Review result')}
            </Button>
            <Button look={preview && !canFinish ? 'solid' : 'line'} busy={busy ?? !preview} onClick={open.confirm}>
              {t('This result meets my task')}
            </Button>
          </div>
        </>
      )}
      {trial && navigation && (
        <Button className="-ml-2 justify-self-start" onClick={() => navigation.openResult(agentId, trial)}>
          {t('Open full result and files')}
        </Button>
      )}
      {preview && (
        <div ref={intoView} className="scroll-mb-4">
          <TextView label={t('Answer preview')}>{preview}</TextView>
        </div>
      )}
    </div>
  );
}
