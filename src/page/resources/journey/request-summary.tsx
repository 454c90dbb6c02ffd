import { CONTINUE } from '../../shared/creation-messages.js';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { useJourney } from './journey-context.js';
import type { Creation } from './journey-facts.js';

/** What the user wants, as it is saved. */
export function RequestSummary() {
  const { journey, facts, step, busy } = useJourney();
  const { custom, needs, state } = facts.view.creation;
  const goOn = () =>
    journey.send(
      `${CONTINUE} Read its reference documentation, clarify anything missing and prepare the requested integration for review.`,
    );
  return (
    <div className="grid gap-3">
      {custom && <Source custom={custom} />}
      {needs.intent && <p className="text-md text-pretty wrap-anywhere">{needs.intent}</p>}
      {needs.requirements.length > 0 && (
        <ul className="grid list-disc gap-1 pl-5">
          {needs.requirements.map(({ id, description, access }) => (
            <li key={id} className="wrap-anywhere">
              <bdi>{description}</bdi> · {t(access)}
            </li>
          ))}
        </ul>
      )}
      {step === 0 && state === 'active' && (
        <>
          <p className="text-pretty text-ink-2">
            {t(
              'Select any reference skills in the setup assistant’s Agent Settings, then continue below. You can refine your requirements in the conversation.',
            )}
          </p>
          <Button
            look="solid"
            size="md"
            busy={busy}
            onClick={() => goOn().catch(() => {})}
            className="justify-self-start"
          >
            {t('Continue with assistant')}
          </Button>
        </>
      )}
    </div>
  );
}

function Source({ custom }: { custom: NonNullable<Creation['custom']> }) {
  const { transport, authentication } = custom;
  return (
    <div className="grid gap-1 rounded-md bg-fill px-3 py-2">
      <p className="font-medium">{t('{v0} connection', { v0: transport.toUpperCase() })}</p>
      <p className="font-mono text-xs wrap-anywhere">
        {custom.transport === 'cli' ? custom.executable : custom.baseUrl}
      </p>
      <p>
        {t('Authentication:')} {authentication === 'auto' ? t('Determine from documentation') : authentication}
      </p>
      <p className="text-xs text-pretty text-ink-3">
        {t(
          'These settings are saved. Import command help or API documentation in Resources → Skills, then select the skill in the setup assistant’s Agent Settings. Do not include secrets.',
        )}
      </p>
    </div>
  );
}
