import { Settings2 } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { useBrandName } from '../shared/brand.js';
import { ask } from '../shared/chat-target.js';
import { Button } from '../shared/kit/button.js';
import { Notice } from '../shared/kit/notice.js';
import { t } from '../shared/language/translate.js';
import { lazily } from '../shared/screen.js';
import { useStore } from '../shared/store.js';
import { useActive } from '../shared/use-active.js';
import { rowOf } from '../shared/workspace.js';
import { isAskReady, type Root } from './root/root.js';

const FirstModelSetup = lazily(
  async () => (await import('../configuration/setup/first-model-setup.js')).FirstModelSetup,
);

/** A model can also be set up by command line, which tells no window. */
const LOOK_MS = 3_000;

interface Props {
  root: Root;
  /** The conversation with the primary assistant. */
  children: ReactNode;
}

/** What a newcomer has to do before the first conversation. */
export function StartUp({ root, children }: Props) {
  const { store, api, provider } = root;
  const brand = useBrandName();
  const status = useStore(store, (state) => state.provider);
  const setup = useStore(store, (state) => state.modelSetup);
  const tier = useStore(store, (state) => {
    const row = rowOf(state, ask.id);
    return row ? (row.tier ?? state.settings?.defaultTier ?? 'medium') : 'high';
  });
  const isReady = useStore(store, isAskReady);
  const leaveSetup = () => store.set({ modelSetup: false });
  const active = useActive();
  useEffect(() => {
    if (isReady || !active) return;
    const timer = setInterval(() => void provider.look(), LOOK_MS);
    return () => clearInterval(timer);
  }, [isReady, active, provider]);
  const wasUsed = useRef(false);
  const use = () => {
    wasUsed.current = true;
  };
  useEffect(() => {
    if (setup && isReady && !wasUsed.current) store.set({ modelSetup: false });
  }, [setup, isReady, store]);

  if (!status || setup === undefined) return <StartupCheck root={root} />;
  if (setup) {
    return (
      <div className="contents" onClickCapture={use} onInputCapture={use}>
        <FirstModelSetup
          api={api}
          status={status}
          tier={tier}
          onChanged={(fresh) => provider.replace(fresh)}
          onComplete={leaveSetup}
          onSkip={leaveSetup}
        />
      </div>
    );
  }
  return (
    <>
      {!isReady && (
        <div className="border-b border-line px-4 py-2">
          <Button icon={Settings2} look="solid" onClick={() => store.set({ modelSetup: true })}>
            {t('Set up Ask {brand}', { brand })}
          </Button>
        </div>
      )}
      {children}
    </>
  );
}

function StartupCheck({ root }: { root: Root }) {
  const brand = useBrandName();
  const error = useStore(root.store, (state) => state.providerError);
  return (
    <section
      aria-label={t('Model startup check')}
      className="m-auto grid w-full max-w-110 animate-late justify-items-center gap-4 p-12"
    >
      <h1 className="text-lg font-semibold">{t('Checking Ask {brand} setup…', { brand })}</h1>
      {error && <Notice tone="bad">{error}</Notice>}
      <Button look="line" onClick={() => void root.provider.refresh()}>
        {t('Retry setup check')}
      </Button>
    </section>
  );
}
