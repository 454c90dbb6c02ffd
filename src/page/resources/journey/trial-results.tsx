import { useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Field } from '../../shared/kit/field.js';
import { intoView } from '../../shared/kit/into-view.js';
import { Select } from '../../shared/kit/select.js';
import { TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import { localTime } from '../../shared/local-time.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useJourney } from './journey-context.js';
import type { SetupView } from './journey-facts.js';
import { confirmTrial, readTrialResult, type TrialRun } from './trial-runs.js';

interface Props {
  runs: readonly TrialRun[];
  setup: SetupView['setup'];
  isConfirmed: boolean;
}

/** The user reads what a run has answered, and says whether it is what was wanted. */
export function TrialResults({ runs, setup, isConfirmed }: Props) {
  const { journey, missing, busy } = useJourney();
  const { api, act } = journey;
  const navigation = useScreenNavigation();
  const [chosen, setChosen] = useState('');
  const [preview, setPreview] = useState('');
  const choose = (id: string) => {
    setChosen(id);
    setPreview('');
  };
  return (
    <div ref={intoView} className="grid scroll-m-4 gap-3 border-t border-line pt-4">
      <Field label={t('Completed trial')}>
        <Select
          label={t('Completed setup trial')}
          value={chosen}
          onChange={choose}
          choices={[
            { value: '', label: t('Choose a result') },
            ...runs.map(({ id, startedAt }) => ({ value: id, label: `${localTime(startedAt)} · ${id.slice(0, 8)}` })),
          ]}
        />
      </Field>
      <div className="flex flex-wrap gap-2">
        <Button
          look={preview ? 'line' : 'solid'}
          size="md"
          busy={busy}
          disabled={!chosen}
          onClick={() => act(async () => setPreview(await readTrialResult(api, chosen)))}
        >
          {t('Show trial result')}
        </Button>
        {navigation && chosen && (
          <Button size="md" onClick={() => navigation.openResult(setup.agentId, chosen)}>
            {t('Inspect full result and files')}
          </Button>
        )}
      </div>
      {preview && <TextView label={t('Trial result')}>{preview}</TextView>}
      <Button
        look={preview && !isConfirmed ? 'solid' : 'line'}
        size="md"
        busy={busy}
        disabled={missing.length > 0 || !preview}
        onClick={() => act(() => confirmTrial(api, setup, chosen))}
        className="justify-self-start"
      >
        {t('This result meets my task')}
      </Button>
    </div>
  );
}
