import type { ReactNode } from 'react';
import { t } from '../language/translate.js';
import { useAct } from '../use-act.js';
import { Button, type ButtonProps } from './button.js';
import { DialogFooter } from './dialog.js';
import { Modal } from './modal.js';

interface Props {
  /** A question. */
  title: string;
  /** What will happen. */
  children: ReactNode;
  /** The act by its name, such as "Delete schedule", and while it runs: "Deleting…". */
  act: string;
  acting: string;
  /** An act that can be taken back is `solid`. */
  look?: ButtonProps['look'];
  cancel?: string;
  /** What it rejects with is shown, and can be tried again. */
  onConfirm: () => Promise<void>;
  /** Also after the act has succeeded. */
  onClose: () => void;
}

/** Asks before one act, and stays until that has succeeded. The focus starts on the way out. */
export function Confirm(props: Props) {
  const { title, children, act: name, acting, look = 'danger', cancel = t('Cancel'), onConfirm, onClose } = props;
  const { busy, error, act } = useAct();
  const confirm = () =>
    act(name, async () => {
      await onConfirm();
      onClose();
    });
  return (
    <Modal
      role="alertdialog"
      title={title}
      description={children}
      busy={busy}
      onClose={onClose}
      place="place-items-center p-4"
      shape="max-h-[calc(100dvh-32px)] max-w-110 rounded-xl border"
    >
      <DialogFooter error={error}>
        <Button look="line" size="md" busy={busy} onClick={onClose}>
          {cancel}
        </Button>
        <Button look={look} size="md" busy={busy} onClick={confirm}>
          {busy ? acting : name}
        </Button>
      </DialogFooter>
    </Modal>
  );
}
