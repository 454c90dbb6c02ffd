import { useEffect, useId, useState } from 'react';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button, type ButtonProps } from '../../shared/kit/button.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { useActive } from '../../shared/use-active.js';
import { CodexSignIn, isPending } from './codex-sign-in.js';

interface Props {
  api: Bridge;
  onChanged: (status: providerStatus) => void;
  /** Of the first sign-in, where that is what the user has come for. */
  look?: ButtonProps['look'];
}

/** Signs the user in to the Codex subscription, and out again. */
export function CodexLogin({ api, onChanged, look = 'line' }: Props) {
  const title = useId();
  const [signIn] = useState(() => new CodexSignIn(api, onChanged));
  const { view, error, busy } = useStore(signIn.store, (state) => state);
  const active = useActive();
  useEffect(() => (active ? signIn.watch() : undefined), [signIn, active]);
  const pending = isPending(view);
  const signedIn = view?.signedIn ?? false;

  return (
    <FocusKeeper aria-labelledby={title} className="grid gap-2 rounded-md">
      <div>
        <h3 id={title} className="font-semibold">
          {t('Codex subscription')}
        </h3>
        <p className="text-xs text-pretty text-ink-3">
          {t(
            'Sign in with your ChatGPT account. This connection uses subscription access and does not fall back to an API key.',
          )}
        </p>
      </div>
      <div className="flex min-h-7 items-center gap-3">
        <p role="status" className="min-w-0 flex-1 text-pretty text-ink-2">
          {view?.message ?? 'Checking sign-in…'}
        </p>
        {/* Away from the button that began it: a double click would begin the sign-in and end it. */}
        {pending && (
          <Button look="line" busy={busy} onClick={() => void signIn.cancel()}>
            {t('Cancel sign-in')}
          </Button>
        )}
      </div>
      <div className="flex flex-wrap gap-2">
        {!pending && (
          <Button look={signedIn ? 'line' : look} disabled={!view} busy={busy} onClick={() => void signIn.signIn()}>
            {signedIn ? t('Sign in again') : t('Sign in with ChatGPT')}
          </Button>
        )}
        {!pending && signedIn && (
          <Button busy={busy} onClick={() => void signIn.signOut()}>
            {t('Sign out')}
          </Button>
        )}
        {pending && <Attempt signIn={signIn} />}
        {signedIn && (
          <Button busy={busy} onClick={() => void signIn.refreshModels()}>
            {t('Refresh Codex models')}
          </Button>
        )}
      </div>
      {error && <Notice tone="bad">{error}</Notice>}
    </FocusKeeper>
  );
}

/** What the user can do while the browser has not come back. */
function Attempt({ signIn }: { signIn: CodexSignIn }) {
  const { view, pasted, busy } = useStore(signIn.store, (state) => state);
  return (
    <div className="grid w-full gap-3 py-1">
      {view?.url && (
        <div className="grid gap-1">
          <p className="text-pretty">
            {t('Complete sign-in in the browser that opened. If needed, copy this address into your browser:')}
          </p>
          <TextField
            aria-label={t('Codex sign-in URL')}
            readOnly
            value={view.url}
            onFocus={({ target }) => target.select()}
          />
        </div>
      )}
      {view?.userCode && (
        <p>
          {t('Code:')} <strong className="font-mono font-semibold select-all">{view.userCode}</strong>
        </p>
      )}
      {view?.promptId && (
        <Field label={t('If the browser cannot return here, paste its callback URL or code')}>
          <div className="flex gap-2">
            <TextField
              type="password"
              autoComplete="off"
              value={pasted}
              onChange={({ target }) => signIn.store.set({ pasted: target.value })}
            />
            <Button look="line" size="md" busy={busy || !pasted} onClick={() => void signIn.complete()}>
              {t('Complete sign-in')}
            </Button>
          </div>
        </Field>
      )}
    </div>
  );
}
