import { Popover as Radix } from 'radix-ui';
import type { ReactNode } from 'react';

interface Props {
  /** The button that opens it. */
  trigger: ReactNode;
  label: string;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  side?: 'top' | 'bottom';
  align?: 'start' | 'end';
  children: ReactNode;
}

/** A small panel beside its button. The page behind it stays in use. */
export const Popover = ({ trigger, label, open, onOpenChange, side = 'bottom', align = 'end', children }: Props) => (
  <Radix.Root open={open} onOpenChange={onOpenChange}>
    <Radix.Trigger asChild>{trigger}</Radix.Trigger>
    <Radix.Portal>
      <Radix.Content
        aria-label={label}
        side={side}
        align={align}
        sideOffset={4}
        collisionPadding={8}
        className="z-50 max-h-(--radix-popover-content-available-height) w-80 animate-menu data-[state=closed]:animate-leave overflow-y-auto rounded-lg border border-line bg-raised p-3 shadow-float outline-0"
      >
        {children}
      </Radix.Content>
    </Radix.Portal>
  </Radix.Root>
);
