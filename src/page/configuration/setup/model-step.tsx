import { RefreshCw } from 'lucide-react';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { useBrandName } from '../../shared/brand.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Field } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { Section } from '../../shared/kit/section.js';
import { SuggestField } from '../../shared/kit/suggest-field.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { hasCredential, type ModelSetup } from './model-setup.js';
import { useModelSearch } from './use-model-search.js';

interface Props {
  api: Bridge;
  setup: ModelSetup;
  status: providerStatus;
  form: string;
  /** The next step is open, and has the solid button. */
  done: boolean;
}

export function ModelStep({ api, setup, status, form, done }: Props) {
  const brand = useBrandName();
  const { key, model, models, busy } = useStore(setup.store, (state) => state);
  const isOther = model.trim() !== '' && !models.includes(model);
  const found = useModelSearch(api, setup.provider, isOther ? model : undefined);
  const canConnect = hasCredential(status, setup.provider) || key.trim() !== '';

  return (
    <Section
      title={t('2. Choose your first model')}
      hint={t(
        'This sets the profile used by Ask {brand} and makes it your default. Other profiles can be customized later in Configuration.',
        { brand },
      )}
    >
      <Form id={form} onSubmit={() => void setup.save()} className="grid gap-3">
        <Field label={t('Model')}>
          <div className="flex gap-2">
            <SuggestField
              placeholder={t('Choose or enter a model ID')}
              disabled={!!busy}
              value={model}
              onChange={(text) => setup.type({ model: text })}
              suggestions={[...new Set([...models, ...found])]}
            />
            <Button icon={RefreshCw} size="md" disabled={!!busy} onClick={() => void setup.loadModels()}>
              {t('Refresh models')}
            </Button>
          </div>
        </Field>
        <Button
          type="submit"
          look={canConnect && !done ? 'solid' : 'line'}
          size="md"
          className="justify-self-start"
          disabled={!model.trim() || !canConnect}
          busy={!!busy}
        >
          {busy === 'saving' ? t('Saving…') : t('Save connection and model')}
        </Button>
      </Form>
    </Section>
  );
}
