import { useState } from 'react';
import { ask } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { t } from '../../shared/language/translate.js';
import type { Account } from '../../shared/read-accounts.js';
import { useJourney } from './journey-context.js';
import { mappedCapabilities } from './journey-progress.js';
import { enableSetupResource } from './setup-agent.js';
import { partialTrial, trialMessage } from './trial-runs.js';
import type { useTrialRuns } from './use-trial-runs.js';

interface Props {
  account: Account;
  task: string;
  trial: ReturnType<typeof useTrialRuns>;
}

/** Has the assistant do the task once, with what the user names. */
export function TrialForm({ account: { id, connectorId }, task, trial }: Props) {
  const { journey, facts, missing, supported, busy, back } = useJourney();
  const { api } = journey;
  const [target, setTarget] = useState('');
  const [isTesting, setTesting] = useState(false);
  const { custom } = facts.view.creation;
  const test = async () => {
    if (busy || !target.trim()) return;
    setTesting(true);
    await journey.act(async () => {
      if (custom) {
        await enableSetupResource(api, id, connectorId, mappedCapabilities(facts.view.creation));
        await ask(api, 'connections.check', { id });
      }
      await journey.send(trialMessage(task, target) + (missing.length > 0 ? partialTrial(supported) : ''), [id]);
      trial.tested();
    });
    setTesting(false);
  };
  return (
    <Form onSubmit={test} className="grid gap-3">
      {custom && (
        <p className="text-pretty text-ink-2">
          {t(
            'Testing enables this service for the setup assistant, checks access and runs a bounded read with your model. Other Agents keep their settings. Writes require a separate review.',
          )}
        </p>
      )}
      <Field
        label={t('Test target')}
        hint={t(
          'For GitHub, enter owner/repo or a repository URL. To test only the account, enter “Check signed-in account”.',
        )}
      >
        <TextField
          placeholder={t('Repository, resource URL, or a specific read-only task')}
          maxLength={1_000}
          value={target}
          onChange={(event) => setTarget(event.target.value)}
        />
      </Field>
      <div className="flex flex-wrap gap-2">
        <Button
          type="submit"
          look={trial.next === 'test' ? 'solid' : 'line'}
          size="md"
          busy={busy}
          disabled={!target.trim()}
        >
          {isTesting ? t('Working…') : t('Test read access')}
        </Button>
        <Button look={trial.next === 'review' ? 'solid' : 'line'} size="md" busy={busy} onClick={trial.review}>
          {t('Review trial results')}
        </Button>
        <Button size="md" onClick={back}>
          {t('Test later (not complete)')}
        </Button>
      </div>
    </Form>
  );
}
