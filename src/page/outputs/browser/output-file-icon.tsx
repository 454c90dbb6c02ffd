import { Braces, File, FileCode, FileImage, FileSpreadsheet, FileText, Folder, type LucideIcon } from 'lucide-react';
import type { OutputEntrySchema } from '../../../contracts/outputs/output-listing.js';
import { endingOf, formatOf } from './file-kinds.js';

const folder = { icon: Folder, label: 'Folder' };
const image = { icon: FileImage, label: 'Image file' };
const other = { icon: File, label: 'File' };
const known = new Map<string, { icon: LucideIcon; label: string }>([
  ['html', { icon: FileCode, label: 'HTML file' }],
  ['md', { icon: FileText, label: 'Markdown file' }],
  ['image', image],
  ['json', { icon: Braces, label: 'JSON file' }],
  ['csv', { icon: FileSpreadsheet, label: 'CSV file' }],
  ['txt', { icon: FileText, label: 'Text file' }],
]);

export function OutputFileIcon({ path, kind }: Pick<OutputEntrySchema, 'path' | 'kind'>) {
  const format = formatOf(path);
  const { icon: Icon, label } =
    kind === 'directory' ? folder : (known.get(format === 'other' ? endingOf(path) : format) ?? other);
  return (
    <span aria-hidden title={label} className="shrink-0 text-ink-3">
      <Icon className="size-4.5" strokeWidth={1.75} />
    </span>
  );
}
