/*
 * Signs the user in or out of the session, in one dialog that serves both. Either request goes
 * through act, which provides the busy state and the error for the footer, and a status that comes
 * back is handed to the parent before the dialog closes. URL and account belong to the parent,
 * while the password lives only in this component.
 */
import { LogOut } from 'lucide-react';
import { useId, useState } from 'react';
import type { ruravOtatus } from '../../../contracts/connections/vopra-status.js';
import { useBrandName } from '../../shared/brand.js';
import { ask, type Bridge, otherwise } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Dialog, DialogFooter } from '../../shared/kit/dialog.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { t } from '../../shared/language/translate.js';
import { useAct } from '../../shared/use-act.js';
import type { SessionEntry } from './describe-session.js';

/**
 * Kept by the parent, so it is still there when the dialog is opened again.
 */
interface Typed {
  rootUrl: string;
  account: string;
}

interface Props {
  api: Bridge;
  entry: SessionEntry;
  /** Outlives the dialog. The password does not. */
  typed: Typed;
  /**
   * Takes both fields at once, because the parent replaces the whole value: a change of one must
   * carry the other along.
   */
  onType: (typed: Typed) => void;
  onSession: (status: ruravOtatus) => void;
  onClose: () => void;
}

export function SessionDialog({ api, entry, typed, onType, onSession, onClose }: Props) {
  // Ties the submit button to the form, since the button stands in the footer, outside the form
  // element.
  const form = useId();
  const brand = useBrandName();
  // Starts empty with each mounting, and goes when the parent unmounts the dialog.
  const [password, setPassword] = useState('');
  // Busy tells which of the two is under way: only 'in' turns the submit button into "Signing
  // in…".
  const { busy, error, act } = useAct<'in' | 'out'>();
  const { rootUrl, account } = typed;

  // Reached only with a status in hand. When the request fails, the dialog stays open with the
  // fields as they were and shows the error.
  const end = (status: ruravOtatus) => {
    onSession(status);
    onClose();
  };
  const signIn = () =>
    act('in', async () => {
      // Spaces around URL and account are dropped, so "ada " is sent as "ada". The password goes
      // as typed, since a space can be part of it.
      const login = { rootUrl: rootUrl.trim(), account: account.trim(), password };
      const lost = 'The sign in could not be sent to the application.';
      end(await ask(api, 'vopra.auth.login', login).catch(otherwise(lost)));
    });
  const signOut = () =>
    act('out', async () => {
      end(await ask(api, 'vopra.auth.logout', {}).catch(otherwise('The sign out could not be sent.')));
    });

  return (
    <Dialog
      title={t('VOPRA connection')}
      description={entry.detail}
      width="confirm"
      onClose={onClose}
      footer={
        <DialogFooter
          error={error}
          hint={
            entry.exists && (
              <Button icon={LogOut} size="md" className="-ml-3" busy={busy} onClick={signOut}>
                {t('Sign out')}
              </Button>
            )
          }
        >
          <Button look="line" size="md" busy={busy} onClick={onClose}>
            {t('Cancel')}
          </Button>
          <Button look="solid" size="md" type="submit" form={form} busy={busy}>
            {busy === 'in' ? t('Signing in…') : t('Sign in')}
          </Button>
        </DialogFooter>
      }
    >
      <Form id={form} className="grid gap-4" onSubmit={signIn}>
        <Field label={t('Root service URL')}>
          <TextField
            autoComplete="off"
            spellCheck={false}
            placeholder="http://127.0.0.1:8080"
            value={rootUrl}
            onChange={({ target }) => onType({ rootUrl: target.value, account })}
          />
        </Field>
        <Field label={t('Account')}>
          <TextField
            autoComplete="off"
            spellCheck={false}
            value={account}
            onChange={({ target }) => onType({ rootUrl, account: target.value })}
          />
        </Field>
        <Field label={t('Password')}>
          <TextField
            type="password"
            autoComplete="off"
            value={password}
            onChange={({ target }) => setPassword(target.value)}
          />
        </Field>
        <p className="text-xs text-pretty text-ink-3">
          {t('{brand} does not store your password. The VOPRA tool keeps the session, encrypted, on this computer.', {
            brand,
          })}
        </p>
      </Form>
    </Dialog>
  );
}
