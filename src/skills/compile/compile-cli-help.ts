import { helpCommands } from '../cli-help/help-commands.js';
import { GAP_PREFIX } from './cli-navigation.js';
import { buildGeneralDocumentNavigation } from './general-navigation.js';
import type { SourceDocument } from './nav-document.js';
import { textBelowPartLine } from './part-summary.js';
import { compileNavDocsToSkillFiles, type SkillFileSet } from './skill-files.js';
import { sanitizeSkillName } from './skill-name.js';

export interface CliHelpOptions {
  readonly name?: string;
  readonly title?: string;
  readonly description?: string;
}

/** Makes a skill of the help of a program, as `collectCliHelp` gives it. */
export function compileCliHelpToSkillFiles(
  executable: string,
  documents: readonly SourceDocument[],
  options: CliHelpOptions = {},
): SkillFileSet {
  const program = executable.split(/[/\\]/).at(-1) || executable;
  const title = options.title ?? `${program} CLI Reference`;
  const navigation = buildGeneralDocumentNavigation({
    format: 'cli',
    documents,
    title,
    rootId: 'cli-help-index',
    sectionPrefix: 'section',
  });
  const gaps = new Set(navigation.filter(({ id }) => id.startsWith(GAP_PREFIX)).map(({ title }) => title));
  const titles = navigation
    .filter(({ kind, level }) => kind === 'navigation' && level !== 'overview')
    .map((map) => map.title.replace(/\s+section(?:\s+\d+)?\s*$/i, '').trim())
    .filter((family) => family && !/^(?:root|coverage)$/i.test(family));
  const help = rootHelp(documents);
  const commands = titles.every((title) => gaps.has(title)) ? helpCommands(help) : []; // not each has a page of its own
  const families = [...new Set([...commands, ...titles])].slice(0, 18).join(', ') || 'CLI operations';
  const summary = summaryOf(help);
  const description = `${program} CLI${summary && ` (${summary})`}: commands for ${families}. Read SKILL.md -> s/*.md -> c/*.md.`;
  return compileNavDocsToSkillFiles(navigation, {
    name: sanitizeSkillName(options.name ?? `${program}-cli`, 'cli-reference'),
    description: options.description ?? description,
    title,
  });
}

const rootHelp = (documents: readonly SourceDocument[]): string =>
  documents
    .filter(({ content }) => content.includes('\nHelp invocation: ["--help"]\n'))
    .map(({ content }) => textBelowPartLine(content) ?? '')
    .join('');

/** What the program says that it is: the first line that does not show how it is called. */
function summaryOf(help: string): string {
  const heading = /^(?:usage|synopsis|commands|core commands|available commands|flags|options|examples)\b/i;
  const lines = help.split('\n').map((line) => line.trim());
  const line = lines.find((line) => line.length > 8 && !heading.test(line) && !/[<[]|\s{2}/.test(line)) ?? '';
  return line.replace(/[.:]$/, '');
}
