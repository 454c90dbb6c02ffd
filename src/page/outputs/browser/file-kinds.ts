import type { OutputEntrySchema } from '../../../contracts/outputs/output-listing.js';

type Entry = Pick<OutputEntrySchema, 'path' | 'kind'>;

export type Format = 'html' | 'md' | 'image' | 'other';

const images = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'avif', 'svg', 'bmp', 'ico'];
const formats = new Map<string, Format>([
  ['html', 'html'],
  ['htm', 'html'],
  ['md', 'md'],
  ['markdown', 'md'],
  ...images.map((ending) => [ending, 'image'] as const),
]);

export const endingOf = (path: string): string => path.slice(path.lastIndexOf('.') + 1).toLowerCase();

/** What the filter calls it. A folder is something else, too. */
export const formatOf = (path: string): Format => formats.get(endingOf(path)) ?? 'other';

/** The entries whose path holds the words, in any letter case. */
export function filterEntries<Row extends Entry>(
  entries: readonly Row[],
  { query, format }: { query: string; format: Format | 'all' },
): readonly Row[] {
  const wanted = query.toLowerCase();
  if (!wanted && format === 'all') return entries;
  return entries.filter(
    ({ path }) => path.toLowerCase().includes(wanted) && (format === 'all' || format === formatOf(path)),
  );
}

/** In English everywhere, as are the units. */
export function sizeText(bytes: number | null): string {
  if (bytes === null) return 'Folder';
  if (bytes < 1_024) return `${bytes} B`;
  if (bytes < 1_048_576) return `${(bytes / 1_024).toFixed(1)} KB`;
  return `${(bytes / 1_048_576).toFixed(1)} MB`;
}
