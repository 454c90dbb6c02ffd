import { createContext } from 'react';
import { recall, remember } from '../remember.js';

/** What was edited, and of which saved value. */
export interface Edit {
  saved: unknown;
  draft: unknown;
}

interface Kept {
  /** The one in view. */
  category?: string | undefined;
  edits: [name: string, edit: Edit][];
}

/**
 * What was edited in a settings dialog and neither saved nor given up: the next page takes it up again. No place for
 * secrets.
 */
export class KeptEdits {
  readonly #key: string;
  readonly #edits: Map<string, Edit>;
  #category: string | undefined;

  constructor(dialog: string) {
    this.#key = keyOf(dialog);
    const { category, edits } = read(this.#key);
    this.#edits = new Map(edits);
    this.#category = category;
  }

  get category(): string | undefined {
    return this.#category;
  }

  /** Names begin with their category: `general.name`. */
  isIn(category: string): boolean {
    return [...this.#edits.keys()].some((name) => name.startsWith(`${category}.`));
  }

  get(name: string): Edit | undefined {
    return this.#edits.get(name);
  }

  keep(name: string, edit: Edit | undefined): void {
    if (edit) this.#edits.set(name, edit);
    else if (!this.#edits.delete(name)) return;
    this.#write();
  }

  show(category: string): void {
    this.#category = category;
    this.#write();
  }

  drop(): void {
    this.#edits.clear();
    this.#write();
  }

  #write(): void {
    const kept: Kept = { category: this.#category, edits: [...this.#edits] };
    remember(this.#key, this.#edits.size ? kept : undefined);
  }
}

/** Whether a dialog was left in the middle of something. */
export const hasKeptEdits = (dialog: string): boolean => read(keyOf(dialog)).edits.length > 0;

/** The edits of the dialog around a section, where they are kept. */
export const KeptEditsContext = createContext<KeptEdits | undefined>(undefined);

const keyOf = (dialog: string): string => `settings-edits:${dialog}`;

const read = (key: string): Kept => recall<Kept>(key) ?? { edits: [] };
