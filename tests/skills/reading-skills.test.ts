import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ImportSkillSchema } from '../../src/contracts/skills/library.js';
import { Workbench } from '../execution/workbench.js';
import type { Answer, ScriptedRequest } from '../kit/scripted-provider.js';
import { serveSecurely, trustedCertificate } from '../kit/secure-server.js';

const folder = async () => {
  const path = await mkdtemp(join(tmpdir(), 'ulmira-skills-'));
  onTestFinished(() => rm(path, { recursive: true }));
  return path;
};

/** A model that looks for the last of some words in a skill, and on the way there for those before it. */
function lookUp({ messages, prompt }: ScriptedRequest): Answer {
  const [, words = '', skill] = /Find (.+) in (\S+)\./.exec(prompt) ?? [];
  const [, main = ''] = new RegExp(`- ${skill}: .*\\((/.*/SKILL\\.md)\\)`).exec(messages[0]?.text ?? '') ?? [];
  const page = messages.at(-1);
  if (page?.role !== 'tool') return [{ call: 'read', arguments: { path: main } }];
  const isLink = (line: string) => Number(line.startsWith('- '));
  const lines = page.text.split('\n').sort((left, right) => isLink(right) - isLink(left));
  const found = words
    .split(', ')
    .toReversed()
    .map((word) => lines.find((line) => line.includes(word)));
  const line = found.find((match) => match !== undefined) ?? 'Not there.';
  const [, next] = /^- ([sc]\/\d+\.md): /.exec(line) ?? [];
  return next === undefined ? [{ text: line }] : [{ call: 'read', arguments: { path: join(dirname(main), next) } }];
}

const book = Array.from({ length: 20 }, (_, chapter) =>
  [
    `## Chapter ${chapter}`,
    ...Array.from({ length: 3 }, (_, part) => `### Task ${chapter}.${part}\n\nUse \`--flag-${chapter}-${part}\`.`),
  ].join('\n\n'),
).join('\n\n');

const paths = Object.fromEntries(
  Array.from({ length: 200 }, (_, index) => [
    `/things/${index}`,
    {
      get: {
        operationId: `getThing${index}`,
        tags: [`group${index % 20}`],
        summary: `Gets thing ${index}`,
        responses: {},
      },
    },
  ]),
);

const tool = `#!/bin/sh
[ "$1" = --help ] && printf 'A tool.\\nCommands:\\n  build    Builds.\\n  send     Sends.\\n' || echo "Usage: tool $1 --$1-all"
`;

test('an agent finds the right page of every kind of skill, and its evidence names the page', {
  timeout: 120_000,
}, async () => {
  const home = await folder();
  const bench = await Workbench.open({ NODE_EXTRA_CA_CERTS: await trustedCertificate(home) });
  const { application, provider } = bench;
  const site = await serveSecurely({ '/guide.md': '# Guide\n\n## Signing in\n\nType the word `sesame` twice.\n' });
  await writeFile(join(home, 'book.md'), `# Book\n\n${book}`);
  await writeFile(join(home, 'api.json'), JSON.stringify({ openapi: '3.1.0', info: { title: 'Things' }, paths }));
  await writeFile(join(home, 'tool'), tool, { mode: 0o755 });

  const sources: [name: string, words: string, found: string, input: Partial<ImportSkillSchema>][] = [
    ['book', 'chapter-17, --flag-17-1', '`--flag-17-1`', { source: join(home, 'book.md') }],
    ['things', 'group3, getThing123', 'GET /things/123', { source: join(home, 'api.json'), method: 'api' }],
    ['tool-cli', 'send, --send-all', 'Usage: tool send --send-all', { source: `cli:${home}/tool` }],
    ['guide', 'signing-in, sesame', 'Type the word `sesame` twice.', { source: `${site}/guide.md` }],
  ];
  const skills = [];
  for (const [name, , , input] of sources) {
    const skill = await application.ask('skills.library.import', { source: '', ...input });
    const version = skill.versions.at(-1);
    expect(version?.name).toBe(name);
    skills.push({ id: skill.id, version: version?.version ?? '' });
  }
  const resourceSelection = { tools: ['read'], plugins: [], connections: [], skills };
  const { id: agentId } = await application.ask('agents.create', { name: 'Reader', resourceSelection }, 'reader');

  provider.otherwise(lookUp);
  for (const [index, [name, words, found]] of sources.entries()) {
    const outcome = await bench.say(`Find ${words} in ${name}.`, agentId);
    expect(outcome.outputPreview).toContain(found);
    const record = await readFile(
      join(outcome.agentDirectory ?? '', '.ruravo', 'executions', outcome.id, 'record.json'),
      'utf8',
    );
    expect(record).toMatch(new RegExp(`"resource":\\s*"skills/library-${skills[index]?.id}/c/\\d+\\.md"`));
  }
});
