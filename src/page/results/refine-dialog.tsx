/*
 * Asks in a small dialog what should change about a result, and hands the answer to the caller.
 * The text lives only here, so cancelling discards it; what becomes of the request is up to
 * onRefine.
 */
import { useId, useState } from 'react';
import { Button } from '../shared/kit/button.js';
import { Dialog, DialogFooter } from '../shared/kit/dialog.js';
import { TextArea } from '../shared/kit/field.js';
import { Form } from '../shared/kit/form.js';
import { t } from '../shared/language/translate.js';

interface Props {
  /** What its button promises. */
  act: string;
  /**
   * Gets the request without the spaces around it. The submit button is disabled while nothing
   * else has been typed.
   */
  onRefine: (change: string) => void;
  onClose: () => void;
}

/** Asks what is to be changed about a result. */
export function RefineDialog({ act, onRefine, onClose }: Props) {
  // Lets the button in the footer submit a form that it does not stand in.
  const form = useId();
  const [change, setChange] = useState('');
  const submit = () => {
    // Closing comes first, so that onRefine acts after the dialog has been told to go.
    onClose();
    onRefine(change.trim());
  };
  return (
    <Dialog
      title={t('Refine result')}
      description={t("Describe how you'd like to change this result.")}
      onClose={onClose}
      footer={
        <DialogFooter>
          <Button look="line" size="md" onClick={onClose}>
            {t('Cancel')}
          </Button>
          <Button look="solid" size="md" type="submit" form={form} disabled={!change.trim()}>
            {act}
          </Button>
        </DialogFooter>
      }
    >
      <Form id={form} onSubmit={submit}>
        <TextArea
          aria-label={t('Adjustment request')}
          placeholder={t('For example, shorten the summary and add next steps.')}
          rows={5}
          value={change}
          onChange={({ target }) => setChange(target.value)}
        />
      </Form>
    </Dialog>
  );
}
