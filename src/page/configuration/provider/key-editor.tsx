import { useState } from 'react';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { ask, type Bridge, HostRefusal, otherwise } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { SuggestField } from '../../shared/kit/suggest-field.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { Acts } from '../../shared/use-act.js';
import { useReading } from '../../shared/use-reading.js';
import { hasCredential, type KeyProvider } from '../setup/model-setup.js';
import { KeyOutcome } from './key-outcome.js';
import { saveKey } from './save-key.js';

export type KeyAction = 'saving' | 'checking';

interface Props {
  api: Bridge;
  status: providerStatus;
  onChanged: (status: providerStatus) => void;
  provider: KeyProvider;
  acting: Acts<KeyAction>;
}

/** Saves and tries the key of one provider. Give it the provider as its key. */
export function KeyEditor({ api, status, onChanged, provider, acting }: Props) {
  const { busy, error, notice, act, clear } = acting;
  const [key, setKey] = useState('');
  const [typed, setTyped] = useState(
    () => status.tiers.find(({ profile }) => profile.provider === provider)?.profile.model || undefined,
  );
  const [rejected, setRejected] = useState(false);
  const { data: offered, error: unread } = useReading(provider, () =>
    ask(api, 'provider.models', { provider, limit: 50 }).catch(otherwise(unreadable)),
  );
  const models = offered?.models ?? [];
  const model = typed ?? models[0] ?? '';
  const present = hasCredential(status, provider);

  const save = () =>
    act('saving', async () => {
      onChanged(await saveKey(api, { provider, apiKey: key.trim() }).catch(otherwise(lost)));
      setKey('');
      return phrase('API key saved. Validate it to check access to your selected model.');
    });

  const check = () =>
    act('checking', async () => {
      setRejected(false);
      const answer = await api.invoke('provider.check', { provider, model: model.trim() }).catch(otherwise(lost));
      const fresh = await api.invoke('provider.status', {}).catch(() => undefined);
      if (fresh?.ok) onChanged(fresh.data);
      if (answer.ok) return phrase('Validation succeeded. This key and model worked for this request.');
      setRejected(answer.error.code === 'PROVIDER_CREDENTIAL_REJECTED');
      throw new HostRefusal(answer.error);
    });

  return (
    <>
      <Form onSubmit={save}>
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
                clear();
              }}
            />
            <Button type="submit" look="line" size="md" busy={!!busy || !key.trim()}>
              {busy === 'saving' ? t('Saving…') : t('Save API key')}
            </Button>
          </div>
        </Field>
      </Form>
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
              setTyped(text);
              clear();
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
      {error || (unread && !notice) ? (
        <KeyOutcome tone="bad" text={error || unread} rejected={error !== '' && rejected} />
      ) : (
        notice && <KeyOutcome tone="ok" text={notice} />
      )}
    </>
  );
}

const lost = phrase('The request could not finish. Check the connection and try again.');
const unreadable = phrase('Could not load models. Enter a model ID to validate your key.');
