import type { ReactNode } from 'react';

/** What a person has to know before they choose. */
export const Note = ({ children }: { children: ReactNode }) => (
  <p className="text-xs text-pretty text-ink-3">{children}</p>
);
