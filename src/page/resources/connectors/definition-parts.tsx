import type { ConnectorDefinitionSchema } from '../../../contracts/connections/drafts.js';
import { asSent } from '../../shared/as-sent.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Fact, Facts } from '../../shared/kit/facts.js';
import { TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import type { ConnectorPresentation } from '../guide/connector-presentation.js';

/** What a connector does, in plain words. */
export const DefinitionFacts = ({ settings }: Pick<ConnectorPresentation, 'settings'>) => (
  <Facts>
    {settings.map(({ label, value }) => (
      <Fact key={label} name={label}>
        {asSent(value)}
      </Fact>
    ))}
  </Facts>
);

/** The definition of a connector, word for word. */
export const WholeDefinition = ({ definition }: { definition: ConnectorDefinitionSchema }) => (
  <Disclosure title={t('Advanced definition')}>
    <TextView label={t('Advanced definition')}>{asSent(JSON.stringify(definition, null, 2))}</TextView>
  </Disclosure>
);
