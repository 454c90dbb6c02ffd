import { expect, test } from 'vitest';
import { skillMetadata } from '../../formats/skill-metadata.js';
import { compileDocumentToSkillFiles, type DocumentOptions } from './compile-document.js';

const compile = (text: string, options?: DocumentOptions) => {
  const { method, files } = compileDocumentToSkillFiles(text, options);
  return {
    method,
    files,
    main: files.get('SKILL.md') ?? '',
    ...skillMetadata('SKILL.md', files.get('SKILL.md') ?? ''),
  };
};

test('a manual becomes an overview, a map for each section, and chapters that lead back', () => {
  const manual = [
    '# Guide',
    '',
    'See GET /doc-index for $& more.',
    '## Install',
    'Run it.',
    '### Flags',
    '`--fast`',
    '',
  ];
  const { method, files, main } = compile(manual.join('\n'));
  expect(method).toBe('document');
  expect([...files.keys()]).toEqual(['SKILL.md', 's/01.md', 's/02.md', 'c/001.md', 'c/002.md', 'c/003.md']);
  expect(main).toContain(`execution responses.
# Guide — section map

- s/01.md: guide — Guide: See GET /doc-index for $& more.
- s/02.md: install — Install

Coverage gaps:
`);
  expect(files.get('s/02.md')).toContain(`# install section${' '}

- c/002.md: Install — Overview (1/1); Install — Overview, Install
- c/003.md: Install — Flags (1/1); Install — Flags, Flags, --fast

Read the matching relative file path (for example \`s/01.md\``);
  expect(files.get('c/001.md')).toBe(`# Guide — Overview (1/1)

# Guide — Overview

Section: Guide — Overview
Reference unit: ["guide","overview"]

Part 1/1. Read c/001.md first; return to SKILL.md for the section map.

# Guide

See GET /doc-index for $& more.

SOURCE CITATION: Raw source offset characters 0–40.
`);
});

test.each<[string, string, DocumentOptions, string, string]>([
  ['its front matter', '---\nname: alpha\ndescription: Beta.\n---\ntext', {}, 'alpha', 'Beta.'],
  [
    'its heading',
    'intro\n## The Book\n',
    { source: '/x/y.md' },
    'the-book',
    'The Book structured reference (general, the-book)',
  ],
  ['its file', 'text', { source: 'C:\\docs\\My Notes.md' }, 'my-notes', 'My Notes structured reference (general)'],
  ['nothing', 'text', {}, 'document-reference', 'Document Reference structured reference (general)'],
  ['the user', '# X', { name: 'My API!!' }, 'my-api', 'X structured reference (x)'],
  ['a year', '# 2024', {}, '2024', '2024 structured reference (2024)'],
  ['signs', '# X', { name: '!!' }, 'doc-skill-', 'X structured reference (x)'],
  ['an interface', '{"openapi":"3","paths":{}}', {}, 'openapi-reference', 'OpenAPI Reference OpenAPI reference.'],
  ['broken front matter', '---\nname: [\n---\n# X', {}, 'x', 'X structured reference (general, x)'],
])('a skill is called after %s', (_case, text, options, name, description) => {
  const skill = compile(text, options);
  expect(skill.name.startsWith(name)).toBe(true);
  expect(skill.description.startsWith(description)).toBe(true);
});

test('many chapters share files, and every link names the shared one', () => {
  const chapters = Array.from({ length: 300 }, (_, index) => `### H${index}\nx`);
  const { files } = compile(`# All\n${chapters.join('\n')}`);
  const maps = [...files.keys()].filter((path) => path.startsWith('s/'));
  const size = Math.ceil(301 / (119 - maps.length));
  expect(files.size).toBe(1 + maps.length + Math.ceil(301 / size));
  expect(files.get('s/01.md')?.match(/^- c\/001\.md/gm)).toHaveLength(size);
  expect(files.get('c/001.md')?.split('\n\n---\n\n')).toHaveLength(size);
});

const api = (parts: object) => JSON.stringify({ openapi: '3.0.0', info: { title: 'X' }, paths: {}, ...parts });
const posting = (schema: object, schemas: object) =>
  api({
    paths: { '/a': { post: { requestBody: { content: { 'application/json': { schema } } } } } },
    components: { schemas },
  });
const ref = (name: string) => ({ $ref: `#/components/schemas/${name}` });
const doubling = Object.fromEntries(
  Array.from({ length: 60 }, (_, index) => [`S${index}`, { allOf: [ref(`S${index + 1}`), ref(`S${index + 1}`)] }]),
);

test.each([
  ['keys that stand twice', '{"openapi":"3.0.0","paths":{},"p\\u0061ths":{}}', 'Invalid OpenAPI JSON/YAML syntax.'],
  ['too many aliases', `openapi: "3"\npaths: {}\na: &a 1\nb: [${'*a,'.repeat(60)}]`, 'alias'],
  ['schemas that double', posting(ref('S0'), doubling), 'Skill exceeds 128 files or 4 MiB.'],
  ['one endless heading', `# ${'x '.repeat(400_000)}`, 'Skill exceeds 128 files or 4 MiB.'],
  ['headings without end', '# a\n'.repeat(200_000), 'Skill exceeds 128 files or 4 MiB.'],
])('refuses %s', (_case, text, refusal) => {
  expect(() => compile(text)).toThrow(refusal);
});

test.each([
  [
    'schemas that are composed of each other',
    posting(ref('A'), { A: { oneOf: [ref('B')] }, B: { allOf: [ref('A')] } }),
  ],
  [
    'fields of every object',
    '{"openapi":"3","paths":{"__proto__":{"get":{"parameters":[{"$ref":"#/constructor/name"}]}}}}',
  ],
])('reads %s', (_case, text) => {
  expect(compile(text).files.get('c/001.md')).toMatch(/Composition of schemas truncated|Unresolved internal \$ref/);
});

test.each([
  ['JSON with a trailing comma', '{"openapi":"3.0.0","paths":{},}'],
  ['a version that is a number', 'swagger: 2.0\npaths: {}\n'],
  ['YAML with a key that stands twice', 'swagger: "2.0"\npaths: {}\npaths: {}\n'],
])('%s is a text like any other', (_case, text) => {
  expect(compile(text).method).toBe('document');
});
