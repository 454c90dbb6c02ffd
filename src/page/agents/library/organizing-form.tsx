import { type ReactNode, useId } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Dialog, DialogFooter } from '../../shared/kit/dialog.js';
import { Form } from '../../shared/kit/form.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import type { Library } from './library.js';

interface Props {
  library: Library;
  title: string;
  description: string;
  /** Something is missing that cannot be saved without. */
  isUnfinished?: boolean;
  onSave: () => void;
  children: ReactNode;
}

/** Changes something by itself, without a conversation. After a refusal it keeps what was entered. */
export function OrganizingForm({ library, title, description, isUnfinished = false, onSave, children }: Props) {
  const form = useId();
  const { busy, error } = useStore(library, (state) => state);
  return (
    <Dialog
      title={title}
      description={description}
      width="confirm"
      busy={busy}
      onClose={() => library.leave()}
      footer={
        <DialogFooter error={error}>
          <Button look="line" size="md" busy={busy} onClick={() => library.leave()}>
            {t('Cancel')}
          </Button>
          <Button look="solid" size="md" type="submit" form={form} disabled={isUnfinished} busy={busy}>
            {busy ? t('Saving…') : t('Save')}
          </Button>
        </DialogFooter>
      }
    >
      <Form id={form} onSubmit={onSave} className="grid gap-4">
        <fieldset disabled={busy} className="contents">
          {children}
        </fieldset>
      </Form>
    </Dialog>
  );
}
