import { Popover as Radix } from 'radix-ui';
import { type ComponentProps, type ReactNode, use } from 'react';
import { classes } from './classes.js';
import { FadeAway } from './fade-away.js';
import { LayerPlace } from './layer-place.js';

const sizes = {
  menu: 'w-80 max-h-(--radix-popover-content-available-height)',
  panel: 'w-104 max-h-[min(576px,70dvh)]',
};

interface Props extends Pick<ComponentProps<typeof Radix.Content>, 'onOpenAutoFocus' | 'onCloseAutoFocus'> {
  /** The button that opens it. */
  trigger: ReactNode;
  label: string;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  side?: 'top' | 'bottom';
  align?: 'start' | 'end';
  size?: keyof typeof sizes;
  children: ReactNode;
}

/** A small panel beside its button. The page behind it stays in use. */
export function Popover(props: Props) {
  const {
    trigger,
    label,
    open,
    onOpenChange,
    side = 'bottom',
    align = 'end',
    size = 'menu',
    children,
    ...rest
  } = props;
  return (
    <Radix.Root open={open} onOpenChange={onOpenChange}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal container={use(LayerPlace)}>
        <Radix.Content
          aria-label={label}
          side={side}
          align={align}
          sideOffset={size === 'panel' ? 8 : 4}
          collisionPadding={8}
          className={classes(
            'z-50 max-w-[calc(100vw-16px)] animate-menu',
            'overflow-y-auto rounded-lg border border-line bg-raised p-3 shadow-float outline-0',
            sizes[size],
          )}
          {...rest}
        >
          {children}
          <FadeAway />
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
