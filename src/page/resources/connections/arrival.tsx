import type { ReactNode } from 'react';
import { isFocusLost } from '../../shared/focus-tab.js';

/**
 * Brings to the top what was opened far down a list or from another screen, and gives it the keyboard. In a small window
 * there must be room to scroll before the content has been read.
 */
export const Arrival = ({ children }: { children: ReactNode }) => (
  <div ref={arrive} tabIndex={-1} className="grid scroll-mt-4 content-start gap-4 outline-0 max-[720px]:min-h-dvh">
    {children}
  </div>
);

function arrive(element: HTMLElement | null): void {
  element?.scrollIntoView();
  setTimeout(() => isFocusLost() && element?.focus()); // the other screen keeps it for a moment
}
