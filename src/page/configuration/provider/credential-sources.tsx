import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { useBrandName } from '../../shared/brand.js';
import { classes } from '../../shared/kit/classes.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { t } from '../../shared/language/translate.js';

/** Where each credential comes from, for those who look for one that is missing. */
export function CredentialSources({ status: { credentials, kivo } }: { status: providerStatus }) {
  const brand = useBrandName();
  const sources = [...credentials, { ...kivo, provider: 'kivo', name: t('Kivo (optional)') }];
  return (
    <Disclosure title={t('Credential sources')}>
      <table className="w-full">
        <tbody className="divide-y divide-line">
          {sources.map(({ provider, name, reference, present }) => (
            <tr key={provider} className={classes('align-baseline', !present && 'text-ink-3')}>
              <th scope="row" className={classes('py-1 pr-4 text-left', present ? 'font-semibold' : 'font-normal')}>
                {name}
              </th>
              <td className="py-1 pr-4 font-mono text-xs wrap-anywhere">{reference}</td>
              <td className="py-1 text-right whitespace-nowrap">{present ? t('found') : t('not set')}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <div className="mt-2 grid gap-1 text-xs text-pretty text-ink-3">
        <p>
          {t(
            'When set, {brand} sends Agent names, purposes and default tasks, and messages you send to Ask {brand}, to Corvadin to choose Agent icons and suggest Agents.',
            { brand },
          )}
        </p>
        <p>
          {t(
            'Manage API keys in the section above. A key in the .env file of the application data folder counts first, then a saved key, then one of the environment in which the application was started. The Pi runtime keeps the Codex subscription tokens privately for the application.',
          )}
        </p>
      </div>
    </Disclosure>
  );
}
