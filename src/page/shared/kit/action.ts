import type { LucideIcon } from 'lucide-react';

/** Something that can be done with a thing: described once, drawn as a button, in a menu or both. */
export interface Action {
  label: string;
  icon: LucideIcon;
  run: () => void;
  disabled?: boolean;
  /** Cannot be undone. */
  danger?: boolean;
}
