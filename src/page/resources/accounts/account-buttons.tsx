import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import type { Account, NextStep, SavedAccount } from './use-account.js';

interface Props {
  account: Account;
  next: NextStep | undefined;
  /** Only what is saved can be tested. */
  mustSave?: boolean;
  onTest: (saved: SavedAccount) => void;
  onRead: (saved: SavedAccount) => void;
}

/** At the foot of a form: saves the account, and tries what is saved. */
export const AccountButtons = ({ account: { saved, busy }, next, mustSave = false, onTest, onRead }: Props) => (
  <div className="flex flex-wrap gap-2">
    <Button
      ref={busy === 'saving' ? goOn : undefined}
      type="submit"
      look={next === 'save' ? 'solid' : 'line'}
      size="md"
      busy={busy}
    >
      {busy === 'saving' ? t('Saving…') : t('Save connection')}
    </Button>
    {saved && (
      <>
        <Button
          look={next === 'test' ? 'solid' : 'line'}
          size="md"
          busy={busy ?? mustSave}
          onClick={() => onTest(saved)}
        >
          {busy === 'testing' ? t('Testing…') : t('Test connection')}
        </Button>
        <Button look="line" size="md" busy={busy ?? mustSave} onClick={() => onRead(saved)}>
          {busy === 'reading' ? t('Testing…') : t('Test read access')}
        </Button>
      </>
    )}
  </div>
);

/** A new account opens in a form of its own, where the user is still at the same button. */
const goOn = (button: HTMLElement | null) => void setTimeout(() => button?.focus());
