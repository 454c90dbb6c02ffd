import type { ReactNode } from 'react';
import { creationMarker } from '../../shared/creation-messages.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Section } from '../../shared/kit/section.js';
import { t } from '../../shared/language/translate.js';
import { useAssistantChat } from './assistant-chat.js';
import { useJourney } from './journey-context.js';
import { ADD_MISSING, requestForMissing } from './trial-runs.js';

/** What the user wants and the connection cannot do, or not yet. */
export function MissingOperations({ children }: { children: ReactNode }) {
  const { supported, isAssisted } = useJourney();
  const wasTried = useWasTried();
  return (
    <Section
      title={t('Operations still needed')}
      hint={t(
        'Some requested capabilities are unavailable. You can test supported operations; the full request remains incomplete.',
      )}
    >
      <Disclosure title={t('View capability gaps')}>
        <div className="grid gap-3">
          {supported.length > 0 && (
            <div className="grid gap-1">
              <h4 className="font-medium">{t('Available for testing')}</h4>
              <Descriptions of={supported.map(({ description }) => description)} />
            </div>
          )}
          <Descriptions of={useMissingNames()} />
          <p className="text-pretty text-ink-2">
            {t(
              'The assistant can check documentation and propose more operations. If an operation cannot be supported, it should explain why and what is needed next.',
            )}
          </p>
        </div>
      </Disclosure>
      {wasTried && !isAssisted && (
        <p role="status" className="text-pretty text-warn-ink">
          {t(
            'Still missing after this attempt. Review the assistant’s reply above for blockers; add the requested information below.',
          )}
        </p>
      )}
      {children}
    </Section>
  );
}

export function AskForMissing() {
  const { journey, step, busy, isAssisted } = useJourney();
  const names = useMissingNames();
  const wasTried = useWasTried();
  return (
    <Button
      look={wasTried || step > 1 ? 'line' : 'solid'}
      size="md"
      busy={busy}
      onClick={() => journey.send(requestForMissing(names)).catch(() => {})}
      className="justify-self-start"
    >
      {isAssisted ? t('Assistant working…') : t('Ask assistant to add missing operations')}
    </Button>
  );
}

/** The user's last words to the assistant were to add what is missing. */
export function useWasTried(): boolean {
  const { id } = useJourney().facts.view.creation;
  return useAssistantChat(({ messages }) => {
    const asked = messages.findLast(({ role }) => role === 'user');
    return asked?.text.startsWith(`${creationMarker(id)}\n${ADD_MISSING}`) ?? false;
  });
}

function useMissingNames(): string[] {
  const { facts, missing } = useJourney();
  const { requirements } = facts.view.creation.needs;
  return missing.map(
    ({ requirementId, reason }) => requirements.find(({ id }) => id === requirementId)?.description ?? reason,
  );
}

export const Descriptions = ({ of }: { of: readonly string[] }) => (
  <ul className="grid list-disc gap-1 pl-5">
    {of.map((description, index) => (
      <li key={`${index}`} className="text-pretty wrap-anywhere">
        {description}
      </li>
    ))}
  </ul>
);
