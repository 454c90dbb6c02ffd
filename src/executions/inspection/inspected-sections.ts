const MAX_SECTIONS = 8;
const MAX_BYTES = 64 * 2 ** 20;
const KEPT_MS = 60_000;

/** A section of the evidence as it was put together, to be read page by page. */
export interface InspectedSection {
  readonly content: string;
  readonly sha256: string;
  readonly totalBytes: number;
  /** The agent to whom the evidence belongs, and its folder. */
  readonly agent: { readonly id: string; readonly directory: string };
  /** The stamp of the files from which the section was made. */
  readonly stamp: string;
  /** Whether the execution was running. */
  readonly isLive: boolean;
}

/** Keeps a few sections for a minute, for as long as one is being read. */
export class InspectedSections {
  /** The oldest first. */
  readonly #sections = new Map<string, InspectedSection>();

  get(key: string): InspectedSection | undefined {
    return this.#sections.get(key);
  }

  /** Keeps a section, unless it is larger than all that may be kept. */
  keep(key: string, section: InspectedSection): void {
    this.#sections.delete(key);
    if (section.totalBytes > MAX_BYTES) return;
    let bytes = section.totalBytes;
    for (const kept of this.#sections.values()) bytes += kept.totalBytes;
    for (const [oldest, { totalBytes }] of this.#sections) {
      if (this.#sections.size < MAX_SECTIONS && bytes <= MAX_BYTES) break;
      this.#sections.delete(oldest);
      bytes -= totalBytes;
    }
    this.#sections.set(key, section);
    setTimeout(() => this.forget(key, section), KEPT_MS).unref();
  }

  /** Forgets a section, but not what has taken its place since. */
  forget(key: string, section: InspectedSection): void {
    if (this.#sections.get(key) === section) this.#sections.delete(key);
  }
}
