import { cutText } from '../../../kernel/text.js';
import { firstMatches, summaryLine } from '../part-summary.js';

const FLAGS_AND_CODES =
  /--[\w-]+|\b(?:ERR|WARN|ALM|FAULT|CODE|LED|VLAN|BGP|OSPF|STP|CRC|RMA|0x)[A-Z0-9_-]+|`([\w.:/-]{2,35})`/g;

/** What stands in a part of a manual, in one line: how it begins, its headings, its table, and codes to look for. */
export function extractTextFeatureSummary(title: string, chunk: string): string {
  const lines = chunk.split('\n').map((line) => line.trimEnd());
  const prose = lines.map((line) => line.trim()).find((line) => line.length > 10 && !/^[#|]/.test(line));
  const headings = lines.flatMap((line) => headingOf(line) ?? []).slice(0, 2);
  return summaryLine([
    prose === undefined ? title : cutText(prose, { units: 80 }),
    ...headings,
    tableOf(lines),
    ...firstMatches(chunk, FLAGS_AND_CODES, 8),
  ]);
}

function headingOf(line: string): string | undefined {
  if (/^[A-Z][A-Z0-9 _/-]{2,40}$/.test(line)) return line;
  return /^#{1,4}\s+(.+)/.exec(line)?.[1];
}

function tableOf(lines: readonly string[]): string {
  const row = lines.find((line) => line.length > 1 && line.startsWith('|') && line.endsWith('|'));
  const cells = row?.split('|').map((cell) => cell.trim()) ?? [];
  const names = cells.filter((cell) => !/^[-:]*$/.test(cell));
  return names.length > 0 ? `Table(${names.slice(0, 4).join('/')})` : '';
}
