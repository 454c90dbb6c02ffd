import { type ReactNode, useEffect, useState } from 'react';
import type { Bridge } from '../bridge.js';
import { Button } from '../kit/button.js';
import { Dialog, DialogFooter } from '../kit/dialog.js';
import { t } from '../language/translate.js';
import { useStore } from '../store.js';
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
  children: ReactNode;
}

/**
 * A dialog that saves everything edited in it at once, or nothing. Each section announces its edits:
 *
 *     <SettingDraft value={name} request={() => (name === saved ? undefined : { operation: 'settings.update', input })} />
 */
export function SettingsDraft(props: Props) {
  const { api, title, description, onDone, afterSave, disabled = false, categorized = false, children } = props;
  const [save] = useState(() => new SettingsSave(api));
  const { busy, saved, error } = useStore(save.store, (state) => state);
  useEffect(() => {
    if (disabled) save.store.set({ error: '' }); // it was about what is now being read anew
  }, [save, disabled]);

  const content = (
    <DraftContext value={save.drafts}>
      <fieldset role="presentation" disabled={!!busy || saved} className="contents">
        {children}
      </fieldset>
    </DraftContext>
  );
  return (
    <Dialog
      title={title}
      {...(description && { description })}
      {...(categorized ? { width: 'settings', panes: content } : { children: content })}
      footer={
        <DialogFooter error={error} hint={t('Changes apply after Save.')}>
          <Button look="line" size="md" disabled={!!busy} onClick={onDone}>
            {t('Cancel')}
          </Button>
          <Button
            look="solid"
            size="md"
            disabled={disabled}
            busy={busy}
            onClick={() => void save.run(onDone, afterSave)}
          >
            {busy ? t('Saving…') : t('Save')}
          </Button>
        </DialogFooter>
      }
    />
  );
}
