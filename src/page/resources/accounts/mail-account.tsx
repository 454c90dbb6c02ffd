/*
 * Puts the mail form into its account frame, with useAccount called once here so that the frame
 * and the form share the same account, including its busy state and its messages.
 */
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { AccountFrame } from './account-frame.js';
import { MailForm } from './mail-form.js';
import { type AccountFormProps, useAccount } from './use-account.js';

/** One mailbox, and perhaps the way to send mail from it. */
export function MailAccount(props: AccountFormProps) {
  useUiLocale();
  const account = useAccount(props);
  return (
    <AccountFrame
      account={account}
      title={t('Standard mail')}
      hint={t('Read your mail server through IMAP. SMTP sending is optional and separately approved.')}
      add={t('Add mail account')}
    >
      <MailForm account={account} />
    </AccountFrame>
  );
}
