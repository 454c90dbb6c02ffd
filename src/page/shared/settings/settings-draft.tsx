import { type ChangeEvent, type ReactNode, useEffect, useState } from 'react';
import type { Bridge } from '../bridge.js';
import { Button } from '../kit/button.js';
import { Dialog, DialogFooter } from '../kit/dialog.js';
import { FaultsContext } from '../kit/form.js';
import { t } from '../language/translate.js';
import { useStore } from '../store.js';
import { KeptEdits, KeptEditsContext } from './kept-edits.js';
import { DraftContext } from './setting-draft.js';
import { SettingsSave } from './settings-save.js';

interface Props {
  api: Bridge;
  title: string;
  description?: string;
  /** Closes the dialog. */
  onDone: () => void;
  /** Runs once the changes are saved. */
  afterSave?: () => Promise<void>;
  /** Nothing can be saved yet. */
  disabled?: boolean;
  /** The content is a `SettingsNavigation`. */
  categorized?: boolean;
  /** Under this name the dialog keeps what was edited until it is saved or cancelled, even when the window closes. */
  keepAs?: string;
  children: ReactNode;
}

/**
 * A dialog that saves everything edited in it at once, or nothing. Each section announces its edits:
 *
 *     <SettingDraft value={name} request={() => (name === saved ? undefined : { operation: 'settings.update', input })} />
 */
export function SettingsDraft(props: Props) {
  const { api, title, description, onDone, afterSave, disabled = false, categorized = false, keepAs, children } = props;
  const [save] = useState(() => new SettingsSave(api));
  const { busy, saved, error, faults } = useStore(save.store, (state) => state);
  const [kept] = useState(() => (keepAs === undefined ? undefined : new KeptEdits(keepAs)));
  useEffect(() => {
    if (disabled) save.store.set({ error: '' }); // it was about what is now being read anew
  }, [save, disabled]);

  const close = () => {
    kept?.drop();
    onDone();
  };
  const onChange = ({ target }: ChangeEvent<HTMLFieldSetElement, HTMLInputElement>) => {
    if (faults[target.name]) save.store.set({ faults: { ...faults, [target.name]: undefined } });
  };

  const content = (
    <DraftContext value={save.drafts}>
      <KeptEditsContext value={kept}>
        {/* A control that is closed while it is being saved cannot take the focus. */}
        <FaultsContext value={busy ? none : faults}>
          <fieldset role="presentation" disabled={!!busy || saved} onChange={onChange} className="contents">
            {children}
          </fieldset>
        </FaultsContext>
      </KeptEditsContext>
    </DraftContext>
  );
  return (
    <Dialog
      title={title}
      {...(description && { description })}
      {...(categorized ? { width: 'settings', panes: content } : { children: content })}
      footer={
        <DialogFooter error={error} hint={t('Changes apply after Save.')}>
          <Button look="line" size="md" disabled={!!busy} onClick={close}>
            {t('Cancel')}
          </Button>
          <Button
            look="solid"
            size="md"
            disabled={disabled}
            busy={busy}
            onClick={() => void save.run(close, afterSave)}
          >
            {busy ? t('Saving…') : t('Save')}
          </Button>
        </DialogFooter>
      }
    />
  );
}

const none = {};
