import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Fact, Facts } from '../../shared/kit/facts.js';
import { Section } from '../../shared/kit/section.js';
import { TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import { connectorPresentation } from '../guide/connector-presentation.js';
import { asSent } from '../shared/as-sent.js';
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
      <Facts>
        {settings.map(({ label, value }) => (
          <Fact key={label} name={label}>
            {asSent(value)}
          </Fact>
        ))}
      </Facts>
      {instructions && <p className="text-pretty wrap-anywhere text-ink-2">{instructions}</p>}
      {isPartial && (
        <p className="text-pretty text-ink-2">
          {t(
            'Accepting these operations will not finish your full request. The missing operations above remain saved. After accepting, you can set up the available operations or ask the assistant to add more.',
          )}
        </p>
      )}
      <Disclosure title={t('Advanced definition')}>
        <TextView label={t('Advanced definition')}>{asSent(JSON.stringify(draft.definition, null, 2))}</TextView>
      </Disclosure>
      <div className="flex flex-wrap gap-2">
        <Deed look={isPartial && !wasTried ? 'line' : 'solid'} work={() => acceptDefinition(journey.api, facts)}>
          {accept}
        </Deed>
        {isPartial && <AskForMissing />}
      </div>
    </Section>
  );
}
