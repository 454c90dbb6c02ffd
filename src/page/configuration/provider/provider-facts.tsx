import { CircleCheck, TriangleAlert } from 'lucide-react';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { Fact, Facts } from '../../shared/kit/facts.js';
import { t } from '../../shared/language/translate.js';

/** What the providers' state comes down to, in three lines. */
export function ProviderFacts({ status }: { status: providerStatus }) {
  const { lastExecution: last, runtime } = status;
  const found = status.credentials.filter(({ present }) => present).map(({ name }) => name);
  return (
    <div className="border-t border-line pt-4">
      <Facts>
        <Fact name={t('Credentials')}>
          {found.length ? (
            <span className="inline-flex items-start gap-1.5 text-ok-ink">
              <CircleCheck aria-hidden className="mt-0.5 size-4 shrink-0" strokeWidth={1.75} />
              {found.join(', ')}
            </span>
          ) : (
            <span className="inline-flex items-start gap-1.5 text-warn-ink">
              <TriangleAlert aria-hidden className="mt-0.5 size-4 shrink-0" strokeWidth={1.75} />
              {t('No supported provider is signed in or has an API key')}
            </span>
          )}
        </Fact>
        <Fact name={t('Last run')}>
          {last ? `${t(last.status)}${last.failureCode ? ` (${last.failureCode})` : ''}` : t('Nothing has run yet')}
        </Fact>
        <Fact name={t('Runtime')}>
          {t('{package} {version}, separate process', { package: runtime.package, version: runtime.version })}
        </Fact>
      </Facts>
    </div>
  );
}
