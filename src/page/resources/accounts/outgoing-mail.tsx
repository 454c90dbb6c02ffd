import { useCallback, useEffect, useState } from 'react';
import { asSent } from '../../shared/as-sent.js';
import { ask } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Fact, Facts } from '../../shared/kit/facts.js';
import { Notice } from '../../shared/kit/notice.js';
import { phrase, t } from '../../shared/language/translate.js';
import { localTime } from '../../shared/local-time.js';
import type { Data } from '../../shared/operations.js';
import type { Account } from './use-account.js';

const lost = phrase('Mail operation failed.');

export type OutgoingMessage = Data<'mail.send'>;

interface Props {
  account: Account;
  /** Of the account. */
  id: string;
  /** The latest message that an agent has prepared. */
  message: OutgoingMessage | undefined;
  onMessage: (message: OutgoingMessage | undefined) => void;
  /** Nothing can be sent with settings that are not saved. */
  disabled: boolean;
}

/** Shows the user what an agent would send, exactly as it would go out. Only the user sends it. */
export function OutgoingMail({ account, id, message, onMessage, disabled }: Props) {
  const { api, busy, perform } = account;
  const [doubtful, setDoubtful] = useState<Data<'mail.drafts'>['doubtful']>();
  const canSend = !disabled && message?.state === 'prepared';
  const read = useCallback(async () => {
    const { drafts, doubtful } = await ask(api, 'mail.drafts', { id });
    setDoubtful(doubtful);
    onMessage(drafts[0]);
    return drafts[0] ? undefined : phrase('No current mail draft.');
  }, [api, id, onMessage]);
  useEffect(() => {
    read().catch(() => {}); // who may not send has nothing waiting
  }, [read]);
  const send = ({ draftId, revision: expectedRevision }: OutgoingMessage) =>
    perform(
      'sending',
      async () => {
        try {
          onMessage(await ask(api, 'mail.send', { id, draftId, expectedRevision, confirm: true }));
        } catch (failure) {
          await read().catch(() => onMessage(undefined)); // it may have been sent, and must not be offered again
          throw failure;
        }
        return undefined;
      },
      lost,
    );
  return (
    <section
      aria-label={t('Review outgoing mail')}
      className="grid justify-items-start gap-3 border-t border-line pt-4"
    >
      <h3 className="font-semibold">{t('Review outgoing mail')}</h3>
      {doubtful?.map(({ draftId, to, startedAt }) => (
        <Notice key={draftId} tone="warn">
          {t(
            'An email to {people} was being sent at {time}, and its server never confirmed it. It may have gone out: look into your Sent folder or ask the recipients before you send it again.',
            { people: to.join(', '), time: localTime(startedAt) },
          )}
        </Notice>
      ))}
      <p className="text-pretty text-ink-2">
        {t(
          'Ask an Agent with mail.send access to prepare a message, then refresh here. Only the latest draft is shown. Drafts expire after 30 minutes or app restart.',
        )}
      </p>
      <Button look="line" size="md" busy={busy ?? disabled} onClick={() => perform('reviewing', read, lost)}>
        {t('Refresh mail draft')}
      </Button>
      {message && (
        <>
          <Message message={message} />
          <Button look={canSend ? 'solid' : 'line'} size="md" busy={busy ?? !canSend} onClick={() => send(message)}>
            {busy === 'sending' ? t('Sending…') : t('Confirm and send this email')}
          </Button>
        </>
      )}
    </section>
  );
}

function Message({ message }: { message: OutgoingMessage }) {
  const { from, to, subject, text, state, accepted, rejected } = message;
  return (
    <article className="grid w-full gap-3 rounded-lg border border-line p-4 select-text">
      <Facts>
        <Fact name="From">{from}</Fact>
        <Fact name="To">{to.join(', ')}</Fact>
        <Fact name="Subject">{asSent(subject)}</Fact>
      </Facts>
      <p className="border-y border-line py-3 text-md wrap-anywhere whitespace-pre-wrap">{asSent(text)}</p>
      <div className="text-ink-2">
        <p>
          {t('Submission status')}: {state}
        </p>
        <p>{t('SMTP acceptance is not proof of delivery. No copy is saved to Sent by this app.')}</p>
        {accepted.length > 0 && <p>Accepted: {accepted.join(', ')}</p>}
        {rejected.length > 0 && <p>Rejected: {rejected.join(', ')}</p>}
      </div>
    </article>
  );
}
