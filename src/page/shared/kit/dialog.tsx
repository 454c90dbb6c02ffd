import type { ReactNode } from 'react';
import { classes } from './classes.js';
import { Modal, type ModalProps } from './modal.js';

const widths = { confirm: 'max-w-110', form: 'max-w-160', settings: 'max-w-220' } as const;

interface Props extends ModalProps {
  width?: keyof typeof widths;
  /** Stays in view below the content: `DialogFooter`. */
  footer?: ReactNode;
  /** In place of children: parts side by side, which scroll by themselves. */
  panes?: ReactNode;
}

/** Open as long as it is mounted. */
export const Dialog = ({ width = 'form', footer, children, panes, ...rest }: Props) => (
  <Modal
    {...rest}
    place="place-items-center p-4"
    shape={classes(
      'max-h-[calc(100dvh-32px)] rounded-xl border',
      widths[width],
      panes !== undefined && 'h-184', // whatever a pane shows, the dialog stays as it is
    )}
  >
    {children && (
      // Without room at the top, the focus ring of what stands there would be cut off.
      <div className="relative -mt-1 min-h-0 flex-1 scroll-pb-4 overflow-y-auto px-6 pt-1 pb-6">{children}</div>
    )}
    {panes}
    {footer}
  </Modal>
);

interface FooterProps {
  /** Why the last attempt failed. */
  error?: string | undefined;
  hint?: ReactNode;
  /** Cancel first, then the button that acts, both in size `md`. */
  children: ReactNode;
}

export const DialogFooter = ({ error, hint, children }: FooterProps) => (
  <footer className="grid gap-3 border-t border-line px-6 py-3">
    {error && (
      <p role="alert" className="max-h-40 overflow-y-auto text-pretty wrap-anywhere text-bad-ink">
        {error}
      </p>
    )}
    <div className="flex flex-wrap items-center justify-end gap-2">
      <div className="mr-auto min-w-0 text-xs text-ink-3">{hint}</div>
      {children}
    </div>
  </footer>
);
