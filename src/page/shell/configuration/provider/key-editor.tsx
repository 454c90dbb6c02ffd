import { type SubmitEvent, useEffect, useState } from 'react';
import type { providerStatus } from '../../../../contracts/models/provider-status.js';
import type { Bridge } from '../../../shared/bridge.js';
import { Button } from '../../../shared/kit/button.js';
import { Field, TextField } from '../../../shared/kit/field.js';
import { SuggestField } from '../../../shared/kit/suggest-field.js';
import { phrase, t } from '../../../shared/language/translate.js';
import { hasCredential, type KeyProvider } from '../../setup/model-setup.js';
import { KeyOutcome, type Outcome } from './key-outcome.js';

export type KeyAction = 'saving' | 'checking';

interface Props {
  api: Bridge;
  status: providerStatus;
  onChanged: (status: providerStatus) => void;
  provider: KeyProvider;
  busy: KeyAction | undefined;
  setBusy: (busy: KeyAction | undefined) => void;
}

const ok = (text: string): Outcome => ({ tone: 'ok', text });
const bad = (text: string): Outcome => ({ tone: 'bad', text });

/** Saves and tries the key of one provider. Give it the provider as its key. */
export function KeyEditor({ api, status, onChanged, provider, busy, setBusy }: Props) {
  const [key, setKey] = useState('');
  const [model, setModel] = useState(
    () => status.tiers.find(({ profile }) => profile.provider === provider)?.profile.model ?? '',
  );
  const [models, setModels] = useState<readonly string[]>([]);
  const [outcome, setOutcome] = useState<Outcome>();
  const present = hasCredential(status, provider);

  useEffect(() => {
    let live = true;
    api.invoke('provider.models', { provider, limit: 50 }).then(
      (answer) => {
        if (!live) return;
        if (!answer.ok) return setOutcome(bad(answer.error.message));
        setModels(answer.data.models);
        setModel((typed) => typed || (answer.data.models[0] ?? ''));
      },
      () => live && setOutcome(bad(phrase('Could not load models. Enter a model ID to validate your key.'))),
    );
    return () => {
      live = false;
    };
  }, [api, provider]);

  const act = async (action: KeyAction, run: () => Promise<Outcome>) => {
    setBusy(action);
    setOutcome(undefined);
    const lost = phrase('The request could not finish. Check the connection and try again.');
    setOutcome(await run().catch(() => bad(lost)));
    setBusy(undefined);
  };

  const save = () =>
    act('saving', async () => {
      const answer = await api.invoke('provider.key.save', { provider, apiKey: key.trim() });
      if (!answer.ok) return bad(answer.error.message);
      setKey('');
      onChanged(answer.data);
      return ok(phrase('API key saved. Validate it to check access to your selected model.'));
    });

  const check = () =>
    act('checking', async () => {
      const answer = await api.invoke('provider.check', { provider, model: model.trim() });
      const fresh = await api.invoke('provider.status', {}).catch(() => undefined);
      if (fresh?.ok) onChanged(fresh.data);
      if (answer.ok) return ok(phrase('Validation succeeded. This key and model worked for this request.'));
      const { message, code } = answer.error;
      return { ...bad(message), rejected: code === 'PROVIDER_CREDENTIAL_REJECTED' };
    });

  const submit = (event: SubmitEvent<HTMLFormElement>) => {
    event.preventDefault();
    (event.nativeEvent.submitter as HTMLElement | null)?.focus(); // after Enter in the field, which is closed meanwhile
    void save();
  };

  return (
    <>
      <form onSubmit={submit}>
        <Field
          label={t('API key')}
          hint={
            present
              ? t('An existing key was found. You can use it or enter a replacement.')
              : t('No API key is saved for this provider.')
          }
        >
          <div className="flex gap-2">
            <TextField
              type="password"
              autoComplete="off"
              spellCheck={false}
              maxLength={4_096}
              disabled={!!busy}
              value={key}
              onChange={({ target }) => {
                setKey(target.value);
                setOutcome(undefined);
              }}
            />
            <Button type="submit" look="line" size="md" busy={!!busy || !key.trim()}>
              {busy === 'saving' ? t('Saving…') : t('Save API key')}
            </Button>
          </div>
        </Field>
      </form>
      <Field
        label={t('Validation model')}
        hint={t(
          'Validation sends a short request and may use API credit. It does not change your model profiles. Save a replacement key before validating it.',
        )}
      >
        <div className="flex gap-2">
          <SuggestField
            maxLength={120}
            disabled={!!busy}
            value={model}
            onChange={(text) => {
              setModel(text);
              setOutcome(undefined);
            }}
            suggestions={models}
          />
          <Button
            look="line"
            size="md"
            disabled={key.trim() !== '' || !present || !model.trim()}
            busy={!!busy}
            onClick={check}
          >
            {busy === 'checking' ? t('Working…') : t('Validate API key')}
          </Button>
        </div>
      </Field>
      {outcome && <KeyOutcome {...outcome} />}
    </>
  );
}
