import { useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { GuideChoice, type GuideDraft } from './guide-choice.js';
import { GuideProgress } from './guide-progress.js';

interface Props {
  api: Bridge;
  connectionId: string;
  /** The capabilities that a new guide covers. */
  capabilities: readonly string[];
}

/** Leads one task from the sign-in of an account to a useful result. Folded, it asks for nothing. */
export function ConnectionSetupCard({ api, connectionId, capabilities }: Props) {
  useUiLocale();
  const [guideId, setGuideId] = useState<string>();
  const [draft, setDraft] = useState<GuideDraft>({ task: '', agentId: '' });
  return (
    <Disclosure title={t('Guided setup')}>
      <FocusKeeper className="grid gap-4 pt-1 outline-0">
        <p className="text-pretty text-ink-2">
          {t('Keep track of a task from sign-in to a useful result. Your progress is saved on this computer.')}
        </p>
        {guideId ? (
          <GuideProgress key={guideId} api={api} id={guideId} onLeave={() => setGuideId(undefined)} />
        ) : (
          <GuideChoice {...{ api, connectionId, capabilities, draft }} onDraft={setDraft} onOpen={setGuideId} />
        )}
      </FocusKeeper>
    </Disclosure>
  );
}
