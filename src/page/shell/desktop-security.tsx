import { useEffect, useRef, useState } from 'react';
import { APPLICATION_NAME } from '../../contracts/application.js';
import type { DesktopStatusSchema } from '../../contracts/desktop/desktop.js';
import { BrandMark } from '../shared/brand.js';
import { ask, type Bridge } from '../shared/bridge.js';
import { Button } from '../shared/kit/button.js';
import { Checkbox } from '../shared/kit/checkbox.js';
import { classes } from '../shared/kit/classes.js';
import { Field, TextField } from '../shared/kit/field.js';
import { Form } from '../shared/kit/form.js';
import { Notice } from '../shared/kit/notice.js';
import { useUiLocale } from '../shared/language/locale.js';
import { phrase, t } from '../shared/language/translate.js';
import { useAct } from '../shared/use-act.js';

const empty = { current: '', password: '', confirm: '' };

/** The small window in which the user unlocks the application, or sets, changes and removes its password. */
export function DesktopSecurity({ api, unlock }: { api: Bridge; unlock: boolean }) {
  useUiLocale();
  const form = useRef<HTMLFormElement>(null);
  const [status, setStatus] = useState<DesktopStatusSchema>();
  const [typed, setTyped] = useState(empty);
  const [remove, setRemove] = useState(false);
  const { busy, error, act } = useAct();
  const hasPassword = status?.passwordSet ?? false;
  const setsPassword = !unlock && !remove;

  useEffect(() => {
    ask(api, 'desktop.status', {}).then(setStatus, () => {}); // without it the form stays closed, which says enough
  }, [api]);
  const asksCurrent = unlock || hasPassword;
  // The answer may put another field first.
  useEffect(() => form.current?.querySelector('input')?.focus(), [asksCurrent]);

  const send = () => {
    const { current, password } = typed;
    if (unlock) return ask(api, 'desktop.unlock', { password: current });
    return ask(api, 'desktop.password', {
      currentPassword: hasPassword ? current : '',
      newPassword: remove ? null : password,
    });
  };
  const save = () =>
    act('saving', async () => {
      if (setsPassword && typed.password !== typed.confirm) throw new Error(phrase('Passwords do not match.'));
      await send();
      setTyped(empty);
      if (!unlock) window.close(); // after unlocking, the host closes it
    });

  const password = (name: keyof typeof empty, label: string) => (
    <Field label={label}>
      <TextField
        type="password"
        required
        autoComplete={name === 'current' ? 'current-password' : 'new-password'}
        value={typed[name]}
        onChange={({ target }) => setTyped((last) => ({ ...last, [name]: target.value }))}
      />
    </Field>
  );

  return (
    <main className="min-h-dvh bg-canvas p-6">
      <BrandMark name={APPLICATION_NAME} />
      {/* Hung from the top: what is typed into stays in its place when something appears below. */}
      <Form
        ref={form}
        onSubmit={save}
        onKeyDown={({ key }) => key === 'Escape' && !busy && window.close()}
        className={classes('mx-auto grid gap-4', unlock ? 'mt-[18dvh] max-w-80' : 'mt-6 max-w-90')}
      >
        <header className="grid gap-1">
          <h1 className="text-xl font-semibold text-balance">
            {unlock ? t('Unlock {brand}', { brand: APPLICATION_NAME }) : t('Application password')}
          </h1>
          <p className="text-pretty text-ink-2">
            {unlock
              ? t('Your background work continues while locked.')
              : t('Protects this application interface only. Use your OS screen lock to protect the computer.')}
          </p>
        </header>
        {asksCurrent && password('current', t('Current password'))}
        {!unlock && hasPassword && (
          <Checkbox checked={remove} onChange={setRemove}>
            {t('Remove application password')}
          </Checkbox>
        )}
        {setsPassword && password('password', t('New password'))}
        {setsPassword && password('confirm', t('Confirm password'))}
        {error && <Notice tone="bad">{t(error)}</Notice>}
        <div className="flex gap-2">
          <Button type="submit" look="solid" size="md" className="flex-1" disabled={!status} busy={busy}>
            {unlock ? t('Unlock') : t('Save')}
          </Button>
          <Button look="line" size="md" disabled={!!busy} onClick={() => window.close()}>
            {unlock ? t('Hide') : t('Cancel')}
          </Button>
        </div>
      </Form>
    </main>
  );
}
