import { expect, test } from 'vitest';
import { PiPluginSource } from '../skills/plugins.js';
import { ResourceReadSchema, ResourceWriteSchema } from './resources.js';

const hash = 'a'.repeat(64);
const canRead = (path: string) => ResourceReadSchema.safeParse({ agentId: 'a', path }).success;
const canWrite = (path: string) =>
  ResourceWriteSchema.safeParse({ agentId: 'a', expectedRevision: 1, path, expectedHash: hash, content: '' }).success;

test.each([
  ['AGENTS.md', 'written'],
  ['skills/site review/SKILL.md', 'written'],
  ['scripts/..a/run_1.sh', 'written'],
  ['MANIFEST.md', 'read'],
  ['docs/getting-started.md', 'read'],
  ['predefine-skills/use-torvek/SKILL.md', 'read'],
  ['predefine-skills/Use/SKILL.md', 'refused'],
  ['predefine-skills/a/../b', 'refused'],
  ['agents.md', 'refused'],
  ['AGENTS.md/x', 'refused'],
  ['skills/', 'refused'],
  ['skills//a', 'refused'],
  ['skills/./a', 'refused'],
  ['skills/../agent.json', 'refused'],
  ['skills/a/..', 'refused'],
  ['skills/a?.md', 'refused'],
  ['skills/a\\..\\b', 'refused'],
  ['/skills/a', 'refused'],
  ['work/notes.md', 'refused'],
  [`skills/${'a'.repeat(234)}`, 'refused'],
])('the resource path %j can be %s', (path, use) => {
  expect([canRead(path), canWrite(path)]).toEqual([use !== 'refused', use === 'written']);
});

test.each([
  ['npm:tool@1.2.3', true],
  ['git:https://example.org/tool.git', true],
  ['/opt/tool', true],
  ['C:\\tools\\one', true],
  ['c:/tools/one', true],
  ['tool', false],
  ['./tool', false],
  ['npm:tool\n--force', false],
])('the plug-in source %j is accepted: %s', (source, valid) => {
  expect(PiPluginSource.safeParse(source).success).toBe(valid);
});
