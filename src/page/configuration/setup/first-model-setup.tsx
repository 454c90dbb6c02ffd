import { useEffect, useId, useState } from 'react';
import type { ModelTierSchema } from '../../../contracts/models/provider.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { useBrandName } from '../../shared/brand.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { intoView } from '../../shared/kit/into-view.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { ConnectionStep } from './connection-step.js';
import { ModelSetup } from './model-setup.js';
import { ModelStep } from './model-step.js';
import { TestStep } from './test-step.js';

interface Props {
  api: Bridge;
  status: providerStatus;
  tier: ModelTierSchema;
  onChanged: (status: providerStatus) => void;
  onComplete: () => void;
  onSkip: () => void;
}

/** The keyboard goes on from here, not from the top of the window. */
const takeFocus = (section: HTMLElement | null) => {
  if (document.activeElement === document.body) section?.focus();
};

/** Leads a newcomer to a model that answers. Each step appears when the one before it is done. */
export function FirstModelSetup({ api, status, tier, onChanged, onComplete, onSkip }: Props) {
  useUiLocale();
  const brand = useBrandName();
  const form = useId();
  const [setup] = useState(() => new ModelSetup(api, onChanged));
  useEffect(() => setup.follow(status, tier), [setup, status, tier]);
  const { method, model, busy, error, saved } = useStore(setup.store, (state) => state);
  const profile = status.tiers.find((entry) => entry.tier === tier)?.profile;
  const isSaved = saved && profile?.provider === setup.provider && profile.model === model.trim();

  return (
    <section
      ref={takeFocus}
      tabIndex={-1}
      aria-label={t('First model setup')}
      className="min-h-0 flex-1 scroll-py-4 overflow-y-auto outline-0 [scrollbar-gutter:stable]"
    >
      <div className="mx-auto grid max-w-140 gap-4 px-6 py-8 max-[720px]:py-6">
        <header className="grid gap-1">
          <h1 className="text-xl font-semibold">{t('Welcome to {brand}', { brand })}</h1>
          <p className="text-md">{t('Let’s connect a language model so you can talk to Ask {brand}.', { brand })}</p>
          <p className="text-pretty text-ink-3">
            {t('Startup check: Ask {brand} needs a model connection. You only need to set up one profile to begin.', {
              brand,
            })}
          </p>
        </header>
        <ConnectionStep api={api} setup={setup} status={status} onChanged={onChanged} form={form} />
        {method && <ModelStep api={api} setup={setup} status={status} form={form} done={isSaved} />}
        {isSaved && <TestStep setup={setup} onComplete={onComplete} />}
        {error && (
          <div ref={intoView}>
            <Notice tone="bad">{error}</Notice>
          </div>
        )}
        <Button className="-ml-2 justify-self-start" disabled={!!busy} onClick={onSkip}>
          {t('Set up later')}
        </Button>
      </div>
    </section>
  );
}
