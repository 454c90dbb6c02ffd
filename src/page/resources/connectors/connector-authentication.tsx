import { useState } from 'react';
import type { TransportDefinitionSchema } from '../../../contracts/connections/transport-definition.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import { useAct } from '../../shared/use-act.js';

interface Props {
  api: Bridge;
  account: Pick<Data<'connections.inspect'>['connection'], 'id' | 'revision' | 'auth'>;
  definition: Pick<TransportDefinitionSchema, 'auth'>;
  /** After every attempt; waited for. */
  onChanged: () => unknown;
}

/** Signs an account of a connector of the user's own in. The credential goes to the host and never comes back. */
export function ConnectorAuthentication(props: Props) {
  useUiLocale();
  return <SignIn key={props.account.id} {...props} />;
}

type Action = 'saving' | 'checking';

function SignIn({ api, account, definition: { auth }, onChanged }: Props) {
  const { id, revision } = account;
  const { busy, error, notice, act } = useAct<Action>();
  const [secret, setSecret] = useState('');
  const isOpen = auth.kind === 'none';
  const outcome = error || notice;
  const hasCredential = !isOpen && auth.kind !== 'external';
  const isSaved = !hasCredential || (notice && !secret);
  const next: Action | undefined = account.auth === 'authorized' ? undefined : isSaved ? 'checking' : 'saving';

  const perform = (action: Action, work: () => Promise<unknown>, said: string) =>
    act(
      action,
      async () => {
        try {
          await work();
        } catch (failure) {
          await Promise.resolve(onChanged()).catch(() => {}); // a refused sign-in has changed the account too
          throw failure;
        } finally {
          setSecret('');
        }
        await onChanged();
        return said;
      },
      phrase('Could not verify authentication.'),
    );
  const save = () =>
    perform(
      'saving',
      () => ask(api, 'connections.credential.save', { id, expectedRevision: revision, secret }),
      phrase('Credential saved securely. Check sign-in next.'),
    );
  const check = () =>
    perform(
      'checking',
      () => ask(api, 'connections.session', { id }),
      isOpen ? phrase('Connection prepared.') : phrase('Sign-in verified.'),
    );

  return (
    <section aria-label={t('Connection authentication')} className="grid justify-items-start gap-3">
      <p className="text-pretty wrap-anywhere select-text">
        {auth.instructions || 'This service does not require a credential.'}
      </p>
      {hasCredential && (
        <Form onSubmit={save} className="w-full">
          <Field
            label={auth.kind === 'basic' ? t('Username and password (username:password)') : t('Connection credential')}
          >
            <div className="flex flex-wrap gap-2">
              <TextField
                type="password"
                autoComplete="off"
                className="min-w-48 flex-1"
                disabled={!!busy}
                value={secret}
                onChange={({ target }) => setSecret(target.value)}
              />
              <Button type="submit" look={next === 'saving' ? 'solid' : 'line'} size="md" busy={busy ?? !secret}>
                {busy === 'saving' ? t('Saving…') : t('Save credential securely')}
              </Button>
            </div>
          </Field>
        </Form>
      )}
      <Button look={next === 'checking' ? 'solid' : 'line'} size="md" busy={busy} onClick={check}>
        {busy === 'checking' ? t('Working…') : isOpen ? t('Prepare connection') : t('Check sign-in')}
      </Button>
      {outcome && <Notice tone={error ? 'bad' : 'ok'}>{t(outcome)}</Notice>}
    </section>
  );
}
