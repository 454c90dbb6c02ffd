import { intoView } from '../../../shared/kit/into-view.js';
import { Notice } from '../../../shared/kit/notice.js';
import { t } from '../../../shared/language/translate.js';

/** What came of the last action with a key, in English. */
export interface Outcome {
  tone: 'ok' | 'bad';
  text: string;
  /** The provider does not accept the key. */
  rejected?: boolean;
}

export const KeyOutcome = ({ tone, text, rejected }: Outcome) => (
  <div ref={intoView} className="grid gap-2">
    <Notice tone={tone}>{t(text)}</Notice>
    {rejected && (
      <p className="text-pretty">
        {t(
          'Create or reset the key in your provider account, paste the replacement above, save it, then validate again. Also check the account’s model access.',
        )}
      </p>
    )}
  </div>
);
