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
  const titles = navigation
    .filter(({ kind, level }) => kind === 'navigation' && level !== 'overview')
    .map((map) => map.title.replace(/\s+section(?:\s+\d+)?\s*$/i, '').trim())
    .filter((family) => family && !/^(?:root|coverage)$/i.test(family));
  const families = [...new Set(titles)].slice(0, 18).join(', ') || 'CLI operations';
  const summary = rootSummary(documents);
  const description = `${program} CLI${summary && ` (${summary})`}: commands for ${families}. Read SKILL.md -> s/*.md -> c/*.md.`;
  return compileNavDocsToSkillFiles(navigation, {
    name: sanitizeSkillName(options.name ?? `${program}-cli`, 'cli-reference'),
    description: options.description ?? description,
    title,
  });
}

/** What the program says that it is. */
function rootSummary(documents: readonly SourceDocument[]): string {
  const root = documents.find(({ content }) => content.includes('\nHelp invocation: ["--help"]\n'));
  const lines = textBelowPartLine(root?.content ?? '')?.split('\n') ?? [];
  const heading = /^(?:usage|synopsis|commands|core commands|available commands|flags|options|examples)\b/i;
  const line = lines.map((line) => line.trim()).find((line) => line.length > 8 && !heading.test(line)) ?? '';
  return line.replace(/\.$/, '');
}
