import { type LucideIcon, X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import { type ReactNode, use, useRef, useState } from 'react';
import { t } from '../language/translate.js';
import { classes } from './classes.js';
import { FadeAway } from './fade-away.js';
import { IconButton } from './icon-button.js';
import { LayerPlace } from './layer-place.js';

export interface ModalProps {
  title: string;
  /** Its accessible name, where the title is a question. */
  name?: string | undefined;
  icon?: LucideIcon;
  /** Below the title: one sentence, or what is about to happen. */
  description?: ReactNode;
  /** If absent, only what the footer offers ends the dialog. */
  onClose?: (() => void) | undefined;
  /** Something is under way that the user has to wait for: it cannot be left now. */
  busy?: boolean | string | undefined;
  children?: ReactNode;
}

interface Props extends ModalProps {
  /** Interrupts with a question: Escape is the way out, and there is no sign for it. */
  role?: 'alertdialog';
  /** Where it stands in the window. */
  place: string;
  /** Its size and its corners. */
  shape: string;
}

/** Everything else waits while it is mounted. The focus starts in its first field and returns to where it came from. */
export function Modal({ title, name, icon: Icon, description, onClose, busy, children, role, place, shape }: Props) {
  const [opener] = useState(() => pathTo(document.activeElement));
  const [clicked] = useState(() => ({ at: performance.now() }));
  const written = useRef(new Set<HTMLInputElement>());
  return (
    <Radix.Root open onOpenChange={(open) => open || busy || onClose?.()}>
      <Radix.Portal container={use(LayerPlace)}>
        <Radix.Overlay
          onMouseDown={(event) => event.target === event.currentTarget && event.preventDefault()} // it takes no focus
          className={classes('fixed inset-0 z-40 grid animate-menu bg-scrim', place)}
        >
          <Radix.Content
            {...(role && { role })}
            {...(name && { 'aria-label': name, 'aria-labelledby': undefined })}
            {...(!description && { 'aria-describedby': undefined })}
            onInput={({ target }) => {
              if ((target as Element).matches(fields)) written.current.add(target as HTMLInputElement);
            }}
            onClickCapture={() => {
              clicked.at = performance.now(); // the dialog can become smaller, and the second one miss it
            }}
            onInteractOutside={(event) => {
              const holdsWords = [...written.current].some((field) => field.isConnected && field.value.trim());
              const isDouble = performance.now() - clicked.at < DOUBLE_CLICK_MS;
              if (holdsWords || isDouble) event.preventDefault(); // a stray click costs no words
            }}
            onCloseAutoFocus={() => isWriting() || focusNear(opener)}
            className={classes(
              'relative flex w-full animate-dialog flex-col overflow-hidden border-line bg-raised shadow-float outline-0',
              '[--ground:var(--color-raised)]',
              shape,
            )}
          >
            <header className={classes('grid gap-1 py-4 pl-6', role ? 'min-h-0 overflow-y-auto pr-6' : 'pr-14')}>
              <Radix.Title className="text-lg font-semibold text-balance wrap-anywhere">
                {Icon && <Icon aria-hidden className="mr-2 mb-0.5 inline size-4 text-ink-3" strokeWidth={1.75} />}
                {title}
              </Radix.Title>
              {description && (
                <Radix.Description asChild>
                  <div className="text-pretty wrap-anywhere text-ink-2">{description}</div>
                </Radix.Description>
              )}
            </header>
            {children}
            {/* Last in the order of the focus, so that the first field comes first. */}
            {onClose && !role && (
              <div className="absolute top-3 right-3">
                <IconButton icon={X} label={t('Close')} busy={busy} onClick={onClose} />
              </div>
            )}
            <FadeAway />
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** So long after a click in a dialog, or the one that has opened it, the second one of a double click may come. */
const DOUBLE_CLICK_MS = 500;

/** What is written into these is work; what is searched for is not. */
const fields = 'textarea, input:not([type=search], [type=checkbox], [type=radio], [type=file])';

/** What the dialog has led to has the focus already. */
const isWriting = () => document.activeElement?.matches('input, textarea');

/** An element, and what it stands in. */
function pathTo(element: Element | null): Element[] {
  const path: Element[] = [];
  for (let each = element; each; each = each.parentElement) path.push(each);
  return path;
}

/** The opener may be gone, with the row that it has deleted: the keyboard goes on from the next one, or close by. */
function focusNear([opener, ...around]: Element[]): void {
  const place = around.find((each) => each.isConnected);
  const near =
    place?.querySelector('[data-row][tabindex="0"], [data-row] [tabindex="0"]') ?? place?.closest('[tabindex]');
  const target = opener?.isConnected ? opener : near;
  if (target instanceof HTMLElement) target.focus();
}
