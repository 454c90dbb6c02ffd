import { Tooltip as Radix } from 'radix-ui';
import { type ReactNode, use, useState } from 'react';
import { FadeAway } from './fade-away.js';
import { LayerPlace } from './layer-place.js';

/** Once around the page: the second tooltip of a row then opens without waiting. */
export const TooltipProvider = ({ children }: { children: ReactNode }) => (
  <Radix.Provider delayDuration={500}>{children}</Radix.Provider>
);

/** Explains one control, which is its only child. It never holds what the control itself does not say. */
export function Tooltip({ text, children }: { text: string; children: ReactNode }) {
  const place = use(LayerPlace);
  const [isOpen, setOpen] = useState(false); // a table has many, and hardly ever an open one
  return (
    <Radix.Root onOpenChange={setOpen}>
      <Radix.Trigger asChild>{children}</Radix.Trigger>
      {isOpen && (
        <Radix.Portal container={place}>
          <Radix.Content
            aria-label={text}
            sideOffset={4}
            collisionPadding={8}
            className="z-50 max-w-80 animate-menu rounded-md bg-ink px-2 py-1 text-xs text-surface select-none"
          >
            {text}
            <FadeAway />
          </Radix.Content>
        </Radix.Portal>
      )}
    </Radix.Root>
  );
}
