import type { ConnectorDefinitionSchema } from '../../../contracts/connections/drafts.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Fact, Facts } from '../../shared/kit/facts.js';
import { TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import type { ConnectorPresentation } from '../guide/connector-presentation.js';
import { asSent } from '../shared/as-sent.js';

interface Props {
  definition: ConnectorDefinitionSchema;
  presentation: ConnectorPresentation;
}

/** What the user approves with a connector: in plain words, and word for word. */
export const DefinitionReview = ({ definition, presentation: { settings, instructions } }: Props) => (
  <div className="grid gap-2">
    <Disclosure title={t('Connection settings')}>
      <div className="grid gap-3 pt-1">
        <Facts>
          {settings.map(({ label, value }) => (
            <Fact key={label} name={label}>
              {asSent(value)}
            </Fact>
          ))}
        </Facts>
        <p className="text-pretty wrap-anywhere">{instructions}</p>
        <p className="text-xs text-pretty text-ink-3">
          {t(
            'Ask your assistant to update these settings. It manages service parameters, data formats and verification with you.',
          )}
        </p>
      </div>
    </Disclosure>
    <Disclosure title={t('Advanced definition')}>
      <TextView label={t('Advanced definition')}>{asSent(JSON.stringify(definition, null, 2))}</TextView>
    </Disclosure>
  </div>
);
