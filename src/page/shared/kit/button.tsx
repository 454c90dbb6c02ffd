import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, MouseEvent } from 'react';
import { classes } from './classes.js';

const looks = {
  quiet: 'text-ink-2 hover:not-disabled:bg-fill hover:not-disabled:text-ink',
  line: 'border border-line bg-raised text-ink hover:not-disabled:bg-fill',
  solid: 'bg-accent text-on-accent hover:not-disabled:bg-accent-hover',
  danger: 'bg-bad text-on-bad hover:not-disabled:brightness-90',
  risky: 'text-bad-ink hover:not-disabled:bg-bad-soft',
} as const;

const sizes = {
  xs: 'h-6 gap-1 px-1.5 text-xs [&>svg]:size-3.5',
  sm: 'h-7 gap-1.5 px-2',
  md: 'h-8 gap-1.5 px-3',
} as const;

export interface ButtonProps extends ComponentProps<'button'> {
  /** One solid button in a view; quiet ones everywhere else. What a `risky` one begins cannot be undone, so it asks first. */
  look?: keyof typeof looks;
  /** Forms and dialogs take `md`, captions `xs`. */
  size?: keyof typeof sizes;
  icon?: LucideIcon;
  /**
   * Takes no click for now, yet keeps the focus, which a disabled button would lose: at work, or closed by its own
   * success. The name of an action will do.
   */
  busy?: boolean | string | undefined;
}

/** Menus and popovers open before there is a click. */
const opensNothing = { onPointerDown: undefined, onKeyDown: undefined };

interface Hit {
  readonly button?: Element;
  readonly said?: string;
}

/** What the last click has hit, and what it said. */
let hit: Hit | undefined = {};

/** For a click beside an open list, which only closes that: the next one is the first for what stands there. */
export const missClick = () => {
  hit = undefined;
};

/** Of a double click, the second one is not meant for what the first has put there: "Disallow", or the next of a list. */
function isLate({ detail, currentTarget: button }: MouseEvent<HTMLButtonElement>): boolean {
  const { textContent, ariaLabel, ariaExpanded } = button;
  const before = hit;
  hit = { button, said: `${textContent} ${ariaLabel} ${ariaExpanded}` };
  return detail > 1 && before !== undefined && (hit.button !== before.button || hit.said !== before.said);
}

export function Button(props: ButtonProps) {
  const { look = 'quiet', size = 'sm', icon: Icon, busy, onClick, className, children, ...rest } = props;
  return (
    <button
      type="button"
      aria-disabled={busy ? true : undefined}
      onClick={(event) => {
        if (isLate(event) || busy) event.preventDefault();
        else onClick?.(event);
      }}
      className={classes(
        'inline-flex shrink-0 items-center justify-center rounded-md font-medium whitespace-nowrap',
        'disabled:opacity-45 aria-disabled:opacity-60 aria-expanded:bg-fill aria-expanded:text-ink',
        sizes[size],
        looks[look],
        className,
      )}
      {...rest}
      {...(busy && opensNothing)}
    >
      {Icon && <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />}
      {children}
    </button>
  );
}
