import type { CacheRuntimeStateSchema } from '../../contracts/models/cache.js';
import { useBrandName } from '../shared/brand.js';
import { ask, type Bridge, otherwise } from '../shared/bridge.js';
import { Disclosure } from '../shared/kit/disclosure.js';
import { Notice } from '../shared/kit/notice.js';
import { t } from '../shared/language/translate.js';
import { localTime } from '../shared/local-time.js';
import { useReading } from '../shared/use-reading.js';

const LOST = 'Cache status unavailable. Retry by reopening Configuration.';

/** What the primary assistant's last session made of the settings. */
export function CacheStatus({ api }: { api: Bridge }) {
  const brand = useBrandName();
  const { data, error } = useReading('cache', () => ask(api, 'provider.cache', {}).catch(otherwise(LOST)), 3_000);

  return (
    <Disclosure title={t('Ask {brand} cache status', { brand })}>
      {error ? (
        <Notice tone="bad">{error}</Notice>
      ) : !data ? (
        <p role="status">{t('Loading cache status…')}</p>
      ) : data.runtime ? (
        <Runtime state={data.runtime} />
      ) : (
        <p className="text-pretty text-ink-2">
          {t("No observed session yet. Send Ask {brand} a message to inspect its provider's actual warming status.", {
            brand,
          })}
        </p>
      )}
    </Disclosure>
  );
}

function Runtime({ state }: { state: CacheRuntimeStateSchema }) {
  const { effective, lifetimeSeconds: seconds } = state;
  return (
    <div className="grid gap-1 text-pretty text-ink-2">
      <p className="font-medium text-ink">
        {state.provider} / {state.model}: {state.state}
      </p>
      <p>{state.reason ?? 'Pi is evaluating eligible cache refreshes.'}</p>
      <p>
        {t('Effective retention: {retention}; warming: {warming}.', {
          retention: effective.retention,
          warming: effective.warming,
        })}
      </p>
      <p>
        {t('Known warming lifetime: {lifetime}.', {
          lifetime: seconds === null ? t('Unavailable') : t('{v0} seconds', { v0: seconds }),
        })}
      </p>
      {state.nextWarmAt && <p>{t('Next refresh decision: {time}', { time: localTime(state.nextWarmAt) })}</p>}
      <p>
        {t('Last observation: {time}. Cache-read/write tokens and warming usage appear in execution analysis.', {
          time: localTime(state.observedAt),
        })}
      </p>
      {state.subscription && <p>{t('API price estimates do not measure Codex subscription savings.')}</p>}
    </div>
  );
}
