import type { LucideIcon } from 'lucide-react';

/** Something that can be done with a thing: described once, drawn as a button, in a menu or both. */
export interface Action {
  label: string;
  /** For whoever hears it out of its row: "Settings for Network query". */
  name?: string;
  icon: LucideIcon;
  run: () => void;
  /** Why it is disabled, or what it does. */
  hint?: string;
  disabled?: boolean;
  /** Cannot be undone. */
  danger?: boolean;
}

/** A line is drawn between the groups. */
export type ActionGroups = readonly (readonly Action[])[];

/** Opens beside its own line of a menu. */
export interface Submenu {
  label: string;
  icon: LucideIcon;
  groups: ActionGroups;
}
