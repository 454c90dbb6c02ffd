import { intoView } from '../../shared/kit/into-view.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';

interface Props {
  tone: 'ok' | 'bad';
  /** In English. */
  text: string;
  /** The provider does not accept the key. */
  rejected?: boolean;
}

/** What came of the last action with a key. */
export const KeyOutcome = ({ tone, text, rejected }: Props) => (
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
