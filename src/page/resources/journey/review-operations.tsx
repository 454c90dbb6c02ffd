import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';
import { Section } from '../../shared/kit/section.js';
import { t } from '../../shared/language/translate.js';
import { DefinitionFacts, WholeDefinition } from '../connectors/definition-parts.js';
import { connectorPresentation } from '../guide/connector-presentation.js';
import { Deed } from './deed.js';
import { useJourney } from './journey-context.js';
import { acceptDefinition } from './journey-deeds.js';
import { AskForMissing, useWasTried } from './missing-operations.js';

/** What the assistant proposes, for the user to accept. Nothing of it works before. */
export function ReviewOperations({ draft }: { draft: ConnectorDraftSchema }) {
  const { journey, facts, missing } = useJourney();
  const { description, settings, instructions } = connectorPresentation(draft.definition);
  const isPartial = missing.length > 0;
  const wasTried = useWasTried();
  const accept = isPartial
    ? t('Accept available operations')
    : facts.view.creation.custom
      ? t('Accept operations and continue')
      : t('Enable reviewed integration');
  return (
    <Section title={t('Review proposed operations')}>
      <p className="text-md text-pretty wrap-anywhere">{description}</p>
      <DefinitionFacts settings={settings} />
      {instructions && <p className="text-pretty wrap-anywhere text-ink-2">{instructions}</p>}
      {isPartial && (
        <p className="text-pretty text-ink-2">
          {t(
            'Accepting these operations will not finish your full request. The missing operations above remain saved. After accepting, you can set up the available operations or ask the assistant to add more.',
          )}
        </p>
      )}
      <WholeDefinition definition={draft.definition} />
      <div className="flex flex-wrap gap-2">
        <Deed look={isPartial && !wasTried ? 'line' : 'solid'} work={() => acceptDefinition(journey.api, facts)}>
          {accept}
        </Deed>
        {isPartial && <AskForMissing />}
      </div>
    </Section>
  );
}
