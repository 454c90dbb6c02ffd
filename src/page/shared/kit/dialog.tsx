import { X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { t } from '../language/translate.js';
import { classes } from './classes.js';
import { IconButton } from './icon-button.js';

const widths = { confirm: 'max-w-110', form: 'max-w-160', settings: 'max-w-220' } as const;

interface Props {
  title: string;
  /** One sentence below the title. */
  description?: string;
  width?: keyof typeof widths;
  /** Without it, only what the footer offers ends the dialog. */
  onClose?: () => void;
  /** Stays in view below the content: `DialogFooter`. */
  footer?: ReactNode;
  children?: ReactNode;
  /** In place of children: parts side by side, which scroll by themselves. */
  panes?: ReactNode;
}

/** Open as long as it is mounted. The focus starts in its first field and returns to where it came from. */
export function Dialog({ title, description, width = 'form', onClose, footer, children, panes }: Props) {
  const [opener] = useState(() => document.activeElement);
  return (
    <Radix.Root open onOpenChange={(open) => open || onClose?.()}>
      <Radix.Portal>
        <Radix.Overlay className="fixed inset-0 z-40 grid animate-menu place-items-center bg-scrim p-4">
          <Radix.Content
            {...(!description && { 'aria-describedby': undefined })}
            onCloseAutoFocus={() => opener instanceof HTMLElement && opener.focus()}
            className={classes(
              'relative flex max-h-[calc(100dvh-32px)] w-full animate-dialog flex-col overflow-hidden',
              'rounded-xl border border-line bg-raised shadow-float outline-0',
              widths[width],
              panes !== undefined && 'h-184', // whatever a pane shows, the dialog stays as it is
            )}
          >
            <header className="grid gap-1 py-4 pr-14 pl-6">
              <Radix.Title className="text-lg font-semibold text-balance">{title}</Radix.Title>
              {description && <Radix.Description className="text-pretty text-ink-2">{description}</Radix.Description>}
            </header>
            {children && <div className="min-h-0 flex-1 overflow-y-auto px-6 pb-6">{children}</div>}
            {panes}
            {footer}
            {/* Last in the order of the focus, so that the first field comes first. */}
            {onClose && (
              <div className="absolute top-3 right-3">
                <IconButton icon={X} label={t('Close')} onClick={onClose} />
              </div>
            )}
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}

interface FooterProps {
  /** Why the last attempt failed. */
  error?: string;
  hint?: ReactNode;
  /** Cancel first, then the button that acts, both in size `md`. */
  children: ReactNode;
}

export const DialogFooter = ({ error, hint, children }: FooterProps) => (
  <footer className="grid gap-3 border-t border-line px-6 py-3">
    {error && (
      <p role="alert" className="text-pretty wrap-anywhere text-bad-ink">
        {error}
      </p>
    )}
    <div className="flex items-center gap-2">
      <div className="mr-auto min-w-0 text-xs text-ink-3">{hint}</div>
      {children}
    </div>
  </footer>
);
