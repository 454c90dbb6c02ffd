import type { ConnectorDefinitionSchema } from '../../../contracts/connections/drafts.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { t } from '../../shared/language/translate.js';
import type { ConnectorPresentation } from '../guide/connector-presentation.js';
import { DefinitionFacts, WholeDefinition } from './definition-parts.js';

interface Props {
  definition: ConnectorDefinitionSchema;
  presentation: ConnectorPresentation;
}

/** What the user approves with a connector: in plain words, and word for word. */
export const DefinitionReview = ({ definition, presentation: { settings, instructions } }: Props) => (
  <div className="grid gap-2">
    <Disclosure title={t('Connection settings')}>
      <div className="grid gap-3 pt-1">
        <DefinitionFacts settings={settings} />
        <p className="text-pretty wrap-anywhere">{instructions}</p>
        <p className="text-xs text-pretty text-ink-3">
          {t(
            'Ask your assistant to update these settings. It manages service parameters, data formats and verification with you.',
          )}
        </p>
      </div>
    </Disclosure>
    <WholeDefinition definition={definition} />
  </div>
);
