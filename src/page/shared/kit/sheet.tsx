import type { ReactNode } from 'react';
import { Modal, type ModalProps } from './modal.js';

interface Props extends ModalProps {
  /** Buttons below the title. */
  actions?: ReactNode;
}

/** Lies along the right edge of the window, open as long as it is mounted. Its content scrolls. */
export const Sheet = ({ actions, children, ...rest }: Props) => (
  <Modal {...rest} place="justify-items-end" shape="h-dvh max-w-205 border-l">
    {actions && <div className="flex flex-wrap gap-2 px-6 pb-4">{actions}</div>}
    <div className="relative min-h-0 flex-1 overflow-y-auto border-t border-line px-6 py-4">{children}</div>
  </Modal>
);
