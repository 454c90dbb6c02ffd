import { Tooltip as Radix } from 'radix-ui';
import { type ReactNode, use } from 'react';
import { FadeAway } from './fade-away.js';
import { LayerPlace } from './layer-place.js';

/** Once around the page: the second tooltip of a row then opens without waiting. */
export const TooltipProvider = ({ children }: { children: ReactNode }) => (
  <Radix.Provider delayDuration={500}>{children}</Radix.Provider>
);

/** Explains one control, which is its only child. It never holds what the control itself does not say. */
export const Tooltip = ({ text, children }: { text: string; children: ReactNode }) => (
  <Radix.Root>
    <Radix.Trigger asChild>{children}</Radix.Trigger>
    <Radix.Portal container={use(LayerPlace)}>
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
  </Radix.Root>
);
