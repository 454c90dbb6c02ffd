import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { canonicalJson, sha256 } from '../../kernel/json.js';
import type { AgentBundle, BundleFile } from './bundle-format.js';

export const id = (digit: number): string => `${digit}`.repeat(8).concat('-0000-4000-8000-000000000000');

export const bundleFile = (path: string, text: string, executable = false): BundleFile => ({
  path,
  data: Buffer.from(text).toString('base64'),
  sha256: sha256(text),
  executable,
});

const skill = { 'SKILL.md': '---\nname: tea\ndescription: Makes tea.\n---\n', 's/B.md': 'Water', 's/a.md': 'Leaves' };

/** A bundle with something of everything. */
export const testBundle = () =>
  ({
    format: 'vuduzuzo-agent',
    version: 3,
    librarySkills: [
      { id: id(1), version: sha256(canonicalJson(skill)), root: `library/${id(1)}`, enabled: true, source: 'tea' },
    ],
    config: { name: 'Traveller', codemode: true },
    icon: null,
    files: [
      bundleFile('agent/AGENTS.md', 'Travel.'),
      bundleFile('agent/scripts/run.sh', 'ls', true),
      bundleFile('plugins/0/package.json', '{"name":"plug"}'),
      bundleFile('coding/skills/0/notes/SKILL.md', 'Notes'),
      ...Object.entries(skill).map(([path, text]) => bundleFile(`library/${id(1)}/${path}`, text)),
    ],
    plugins: [{ root: 'plugins/0', source: '/plug', enabled: true }],
    codingAssets: [{ kind: 'skills', source: 'notes', root: 'coding/skills/0/notes' }],
    connections: [{ id: id(2), connectorId: 'mail', label: 'Work', account: 'me@x.org', capabilities: ['mail.read'] }],
    definitions: [],
    notes: 'Notes',
    sourcePlatform: 'plan9/mips',
  }) satisfies Omit<AgentBundle, 'config'> & { config: object };

/** The path of a file with this content, which goes when the test ends. */
export async function writtenBundle(content: object | string | Uint8Array): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'bundle-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'agent.kestrov');
  const isText = typeof content === 'string' || content instanceof Uint8Array;
  await writeFile(path, isText ? content : JSON.stringify(content));
  return path;
}
