import { cutText } from '../../kernel/text.js';
import { type DocumentText, readFrontMatter } from './front-matter.js';
import { buildGeneralDocumentNavigation } from './general-navigation.js';
import type { NavDocument } from './nav-document.js';
import { collapse, type Mapping, mappingField, textField } from './open-api/fields.js';
import { detectOpenApiObject } from './open-api/specification.js';
import { compileNavDocsToSkillFiles, type SkillFileSet } from './skill-files.js';
import { sanitizeSkillName } from './skill-name.js';
import { markdownOfPage } from './text/page.js';

export interface DocumentOptions {
  readonly name?: string;
  readonly title?: string;
  readonly description?: string;
  /** Where the text comes from; a manual without a title is called after it. */
  readonly source?: string;
}

export interface CompiledDocument {
  readonly method: 'api' | 'document';
  readonly files: SkillFileSet;
}

/** Makes a skill of one text: the description of an interface, or a manual in Markdown, plain text or HTML. */
export function compileDocumentToSkillFiles(text: string, options: DocumentOptions = {}): CompiledDocument {
  const document = readFrontMatter(markdownOfPage(text) ?? text);
  const specification = detectOpenApiObject(document.body);
  return specification
    ? { method: 'api', files: compileApi(document, specification, options) }
    : { method: 'document', files: compileManual(document, options) };
}

function compileApi(document: DocumentText, specification: Mapping, options: DocumentOptions): SkillFileSet {
  const info = mappingField(specification, 'info');
  const title = options.title || textField(info, 'title')?.trim() || document.name || 'OpenAPI Reference';
  const version = textField(info, 'version')?.trim();
  const about = collapse(textField(info, 'description') ?? '').trim();
  const navigation = buildGeneralDocumentNavigation({
    format: 'openapi',
    text: document.body,
    specification,
    title,
    rootId: 'api-index',
    sectionPrefix: 'section',
  });
  const sections = sectionNames(navigation);
  const description = [
    title,
    version && ` (${version})`,
    ' OpenAPI reference',
    about && `: ${cutText(about, { units: 140 })}`,
    sections && `. Sections: ${sections}`,
    '. Progressive navigation via s/*.md and c/*.md.',
  ];
  return compileNavDocsToSkillFiles(navigation, {
    name: sanitizeSkillName(options.name ?? document.name ?? title, 'openapi-skill'),
    description: options.description ?? document.description ?? description.join(''),
    title,
  });
}

function compileManual(document: DocumentText, options: DocumentOptions): SkillFileSet {
  const title = options.title || document.name || firstHeading(document.body) || titleFromSource(options.source);
  const navigation = buildGeneralDocumentNavigation({
    format: 'text',
    text: document.body,
    title,
    rootId: 'doc-index',
    sectionPrefix: 'section',
  });
  const sections = sectionNames(navigation);
  const description = `${title} structured reference${sections && ` (${sections})`}. Progressive section and chapter navigation via s/*.md and c/*.md.`;
  return compileNavDocsToSkillFiles(navigation, {
    name: sanitizeSkillName(options.name ?? document.name ?? title, 'doc-skill'),
    description: options.description ?? document.description ?? description,
    title,
  });
}

const firstHeading = (text: string): string | undefined => /^#{1,2}[^\S\n]+(\S.*)/m.exec(text)?.[1]?.trim();

function titleFromSource(source: string | undefined): string {
  if (source === undefined) return 'Document Reference';
  const name = source.split(/[/\\]/).at(-1) ?? '';
  return name.replace(/\.[A-Za-z0-9]+$/, '');
}

const sectionNames = (navigation: readonly NavDocument[]): string =>
  navigation
    .filter(({ kind, level }) => kind === 'navigation' && level !== 'overview')
    .slice(0, 6)
    .map(({ title }) => title.replace(/\s+section\s*\d*$/i, ''))
    .join(', ');
