export const MAX_TITLE_CHARS = 120;

/** Where a text was taken from: an offset in the source, and how the source goes on there. */
export interface SourceCitation {
  readonly start: number;
  readonly quote: string;
}

/** What a map can be built of: chapters, pages of a program's help, and notes of what is missing. */
export interface SourceDocument {
  readonly id: string;
  readonly title: string;
  readonly content: string;
  readonly level?: 'overview' | 'reference';
  readonly citation?: SourceCitation;
  /** The words that name what a chapter describes; chapters of equal words belong together. */
  readonly command?: string;
  readonly family?: string;
  readonly familySummary?: string;
  readonly summary?: string;
}

/**
 * One of the small documents that a reference is read by: from the one overview to the maps of its sections, and from
 * there to the chapters.
 */
export interface NavDocument extends SourceDocument {
  readonly level: 'overview' | 'reference';
  readonly kind: 'navigation' | 'chapter';
  /** What a map lists, in its order. */
  readonly children: readonly string[];
}

/** Names that the caller gives; the others follow from the source. */
export interface NavigationOptions {
  readonly rootId?: string;
  readonly rootTitle?: string;
  readonly sectionPrefix?: string;
  readonly sourceId?: string;
  readonly title?: string;
}

export type NavigationNames = Required<Pick<NavigationOptions, 'rootId' | 'rootTitle' | 'sectionPrefix'>>;
