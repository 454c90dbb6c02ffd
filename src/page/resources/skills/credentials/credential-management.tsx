import { FileKey, Globe, LogIn, SquareTerminal, UserRound } from 'lucide-react';
import { useId } from 'react';
import { ask, type Bridge } from '../../../shared/bridge.js';
import { Button } from '../../../shared/kit/button.js';
import { ChoiceCard, ChoiceCards } from '../../../shared/kit/choice-cards.js';
import { Dialog, DialogFooter } from '../../../shared/kit/dialog.js';
import { Field, TextField } from '../../../shared/kit/field.js';
import { FocusKeeper } from '../../../shared/kit/focus-keeper.js';
import { Form } from '../../../shared/kit/form.js';
import { Notice } from '../../../shared/kit/notice.js';
import { t } from '../../../shared/language/translate.js';
import { useStore } from '../../../shared/store.js';
import { useAct } from '../../../shared/use-act.js';
import type { Credential } from '../library-skill.js';
import type { SkillDesk } from '../skill-desk.js';
import { CredentialFields } from './credential-fields.js';
import {
  type CredentialDraft,
  credentialKinds,
  credentialTypes,
  describeCredential,
  firstCredential,
  savedFields,
} from './credential-kinds.js';

const icons = { user_login: SquareTerminal, account_password: UserRound, oauth: Globe, credential_file: FileKey };

interface Props {
  api: Bridge;
  desk: SkillDesk;
  draft: CredentialDraft;
  onChange: (draft: CredentialDraft) => void;
  onClose: () => void;
}

/** What skills sign in with. A saved credential is never changed, but another one can be saved. */
export function CredentialManagement({ api, desk, draft, onChange, onClose }: Props) {
  const form = useId();
  const credentials = useStore(desk, (state) => state.credentials);
  const { busy, error, notice, act } = useAct<'saving' | 'changing'>();
  const change = (part: Partial<CredentialDraft>) => onChange({ ...draft, ...part });

  const save = () =>
    act('saving', async () => {
      const { id, label } = await ask(api, 'skills.credentials.save', savedFields(draft));
      const { account, password, filePath } = firstCredential;
      change({ label: '', account, password, filePath });
      desk.change({ credentialId: id });
      await desk.reloadCredentials();
      desk.set({ notice: `Saved credential "${label}".`, error: '', testResult: undefined });
      onClose();
    });
  const logIn = ({ id, label }: Credential) =>
    act('changing', async () => {
      await ask(api, 'skills.credentials.login', { id, openBrowser: true }).finally(() => desk.reloadCredentials());
      return `Opened browser login for "${label}".`;
    });
  const remove = ({ id }: Credential) =>
    act('changing', async () => {
      // After a refusal too: it may have been removed elsewhere.
      await ask(api, 'skills.credentials.remove', { id }).finally(() => desk.reloadCredentials());
    });

  return (
    <Dialog
      title={t('Credential Management')}
      description={t(
        'Create reusable credentials for CLI, Document, and API skills. Removing a skill never removes its bound credential.',
      )}
      busy={busy}
      onClose={onClose}
      footer={
        <DialogFooter error={error}>
          <Button look="line" size="md" busy={busy} onClick={onClose}>
            {t('Close')}
          </Button>
          <Button look="solid" size="md" type="submit" form={form} busy={busy} disabled={!draft.label.trim()}>
            {busy === 'saving' ? t('Saving…') : t('Save credential')}
          </Button>
        </DialogFooter>
      }
    >
      <div className="grid gap-4 pt-1">
        <Form id={form} onSubmit={save} className="grid gap-4">
          <ChoiceCards label={t('Credential type')} value={draft.type} onChange={(type) => change({ type })}>
            {credentialTypes.map((type) => (
              <ChoiceCard
                key={type}
                value={type}
                icon={icons[type]}
                title={t(credentialKinds[type].title)}
                hint={t(credentialKinds[type].hint)}
              />
            ))}
          </ChoiceCards>
          <fieldset disabled={busy !== undefined} className="contents">
            <Field label={t('Credential label')}>
              <TextField
                maxLength={120}
                placeholder="e.g. GitHub CLI Login, OpenAI OAuth, DummyJSON JWT"
                value={draft.label}
                onChange={({ target }) => change({ label: target.value })}
              />
            </Field>
            <CredentialFields api={api} draft={draft} onChange={change} />
          </fieldset>
        </Form>
        {notice && <Notice tone="ok">{notice}</Notice>}
        {credentials.length > 0 && (
          <FocusKeeper className="grid gap-1 outline-0">
            <h3 className="font-semibold">{t('Saved credentials')}</h3>
            <ul className="divide-y divide-line border-y border-line">
              {credentials.map((credential) => (
                <li key={credential.id} className="flex items-center gap-1 py-1.5">
                  <div className="min-w-0 flex-1 wrap-anywhere">
                    <p className="font-medium">{credential.label}</p>
                    <p className="text-xs text-ink-3">{describeCredential(credential)}</p>
                  </div>
                  {credential.type === 'oauth' && (
                    <Button
                      icon={LogIn}
                      aria-label={`${t('Login')} ${credential.label}`}
                      busy={busy}
                      onClick={() => void logIn(credential)}
                    >
                      {t('Login')}
                    </Button>
                  )}
                  <Button
                    aria-label={`${t('Remove')} ${credential.label}`}
                    busy={busy}
                    onClick={() => void remove(credential)}
                  >
                    {t('Remove')}
                  </Button>
                </li>
              ))}
            </ul>
          </FocusKeeper>
        )}
      </div>
    </Dialog>
  );
}
