import { Button, type ButtonProps } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import type { Account, SavedAccount } from './use-account.js';

interface Props {
  account: Account;
  /** Of the button that sends the form. */
  look?: ButtonProps['look'];
  /** A test would try other settings than those in the form. */
  edited?: boolean;
  onTest: (saved: SavedAccount) => void;
  onRead: (saved: SavedAccount) => void;
}

/** At the foot of a form: saves the account, and tries what is saved. */
export const AccountButtons = ({ account: { saved, busy }, look = 'solid', edited = false, onTest, onRead }: Props) => (
  <div className="flex flex-wrap gap-2">
    <Button type="submit" look={look} size="md" busy={busy}>
      {busy === 'saving' ? t('Saving…') : t('Save connection')}
    </Button>
    {saved && (
      <>
        <Button look="line" size="md" busy={busy ?? edited} onClick={() => onTest(saved)}>
          {busy === 'testing' ? t('Testing…') : t('Test connection')}
        </Button>
        <Button look="line" size="md" busy={busy ?? edited} onClick={() => onRead(saved)}>
          {busy === 'reading' ? t('Testing…') : t('Test read access')}
        </Button>
      </>
    )}
  </div>
);
