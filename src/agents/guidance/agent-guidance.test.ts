import { randomUUID } from 'node:crypto';
import { mkdir, readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import type { GuidanceChangeSchema, GuidanceSnapshotSchema } from '../../contracts/agents/guidance.js';
import type { KivoAnswer } from '../../models/kivo.js';
import { openTestWorkspace } from '../workspace.fixture.js';
import { AgentGuidance } from './agent-guidance.js';

type Change<Each = GuidanceChangeSchema> = Each extends unknown ? Omit<Each, 'agentId' | 'expectedRevision'> : never;

async function open(agent: { purpose?: string; defaultTask?: string; prompts?: string } = {}) {
  const { agents } = await openTestWorkspace();
  const { prompts, ...fields } = agent;
  const { id, directory } = await agents.create({ name: 'Roses', ...fields }, 'roses');
  const file = join(directory, 'help/prompts.yaml');
  const usageFile = join(directory, '.ruravo/prompt-usage.json');
  const write = async (text: string) => {
    await mkdir(join(directory, 'help'), { recursive: true });
    await writeFile(file, text);
  };
  if (prompts !== undefined) await write(prompts);
  let answer: KivoAnswer | null = null;
  const kivo = { enabled: true, choose: vi.fn(async () => answer) };
  const guidance = new AgentGuidance(agents, kivo);
  return {
    id,
    file,
    usageFile,
    write,
    guidance,
    kivo,
    answer: (next: KivoAnswer) => {
      answer = next;
    },
    change: async (change: Change, { revision } = { revision: undefined } as Partial<GuidanceSnapshotSchema>) => {
      const expectedRevision = revision ?? (await guidance.read(id)).revision;
      return guidance.change({ agentId: id, expectedRevision, ...change } as GuidanceChangeSchema);
    },
    record: async (promptId: string, usageId: string = randomUUID()) =>
      (await guidance.record({ agentId: id, promptId, usageId })).quickPromptIds,
  };
}

const outline = ({ groups }: Pick<GuidanceSnapshotSchema, 'groups'>) =>
  groups.map(({ title, icon, items }) => [title, icon, ...items.map((item) => item.id)].join(' '));

test('each system agent comes with examples of its own', async () => {
  const { agents } = await openTestWorkspace();
  const guidance = new AgentGuidance(agents, { enabled: false, choose: async () => null });
  const snapshots = await Promise.all(SYSTEM_AGENT_IDS.map((id) => guidance.read(id)));
  expect(new Set(snapshots.map(({ revision }) => revision)).size).toBe(SYSTEM_AGENT_IDS.length);
  const ask = snapshots.find(({ agentId }) => agentId === 'dar-idovad');
  expect(ask?.quickPromptIds).toEqual(['executive-assistant', 'knowledge-base-sync']);
});

test.each<[string, Parameters<typeof open>[0], string[]]>([
  ['neither task nor purpose', { purpose: ' ' }, []],
  [
    'both',
    { defaultTask: ' Water. ', purpose: '花'.repeat(161) },
    [
      'Water.',
      `Help me get started with Roses. Given this purpose, what inputs do you need and what can you deliver?\n\n${'花'.repeat(160)}…`,
    ],
  ],
  [
    'a task of many words',
    { defaultTask: 'w'.repeat(2_399) },
    ['Carry out the saved task for Roses using its complete instructions.'],
  ],
])('an agent with %s', async (_, agent, prompts) => {
  const { guidance, id } = await open(agent);
  const { groups } = await guidance.read(id);
  expect(groups.flatMap(({ items }) => items.map(({ prompt }) => prompt))).toEqual(prompts);
});

test('the first change writes all examples into a file, which counts from then on', async () => {
  const { change, guidance, id, file } = await open({ defaultTask: 'Water: the roses' });
  const before = await guidance.read(id);
  const sample = { title: 'Cut', prompt: '- Cut them\n  # in March' };
  const added = await change({ action: 'add', promptId: 'cut', category: '__proto__', ...sample });
  expect(outline(added)).toEqual(['Work with Roses message-square saved-task', '__proto__ message-square cut']);
  expect(await guidance.read(id)).toEqual(added);
  expect(added.groups[1]?.items[0]).toMatchObject(sample);

  const refused = change({ action: 'remove', promptId: 'cut' }, before);
  await expect(refused).rejects.toMatchObject({ code: 'AGENT_CONFLICT' });
  await change({ action: 'remove', promptId: 'cut' });
  expect(outline(await change({ action: 'remove', promptId: 'saved-task' }))).toEqual([]);
  expect(await readFile(file, 'utf8')).toBe('{}\n');
});

const menu = `
Water: { icon: droplet, items: [{ id: a, prompt: A }, { id: b, prompt: B }] }
"Water ": { icon: cloud, items: [{ id: c, prompt: C }] }
Cut: { items: [{ id: d, prompt: D }] }
`;

test.each<[string, object, string[]]>([
  ['edited in its place', { category: 'Water' }, ['Water droplet a b c', 'Cut message-square d']],
  ['moved to the end of another category', { category: 'Cut' }, ['Water droplet b c', 'Cut message-square d a']],
  [
    'moved to a new one',
    { category: '7' },
    ['7 message-square a', 'Water droplet b c', 'Cut message-square d'], // numbers come first in YAML
  ],
])('an example is %s, and none gets lost', async (_, target, expected) => {
  const { change } = await open({ prompts: menu });
  const sample = { action: 'edit', promptId: 'a', prompt: 'A+', category: '', ...target } as const;
  expect(outline(await change(sample))).toEqual(expected);
});

test.each<[string, Change, string]>([
  ['an id that is there', { action: 'add', promptId: 'a', category: 'Cut', prompt: 'x' }, 'does not match'],
  ['an id that is gone', { action: 'remove', promptId: 'z' }, 'does not match'],
  ['too much text', { action: 'add', promptId: 'z', category: 'Cut', prompt: '水'.repeat(2_300) }, 'exceed'],
])('refuses %s and writes nothing', async (_, wrong, reason) => {
  const { change, file } = await open({ prompts: menu });
  await expect(change(wrong)).rejects.toThrow(reason);
  expect(await readFile(file, 'utf8')).toBe(menu);
});

test('each message counts once, and the two examples sent most come first', async () => {
  const { record, usageFile, write, guidance, id } = await open({ prompts: menu });
  const usageId = randomUUID();
  expect(await record('d', usageId)).toEqual(['d', 'a']);
  await record('c');
  await record('c');
  expect(await record('d', usageId)).toEqual(['c', 'd']);
  await expect(record('z')).rejects.toThrow('no longer exists');

  await write('Cut: { items: [{ id: d, prompt: D }] }');
  expect((await guidance.read(id)).quickPromptIds).toEqual(['d']);
  await record('d');
  expect(JSON.parse(await readFile(usageFile, 'utf8'))).toMatchObject({ counts: { d: 2 } });
});

test('what is damaged is told and stays as it is', async () => {
  const { guidance, id, usageFile, write, record } = await open();
  await write('- a list');
  await expect(guidance.read(id)).rejects.toMatchObject({ code: 'AGENT_INVALID' });
  await write(menu);
  await writeFile(usageFile, '{"counts":{"a":-1},"receipts":[]}');
  await expect(record('a')).rejects.toMatchObject({ code: 'AGENT_STORAGE_FAILED' });
  expect((await stat(usageFile)).size).toBe(33);
});

test.each<[string, KivoAnswer, string | null]>([
  ['sure of a category', { choice: 'category_2', confidence: 0.7 }, 'Cut'],
  ['not so sure', { choice: 'category_2', confidence: 0.69 }, null],
  ['sure that none fits', { choice: 'none', confidence: 1 }, null],
])('a chooser that is %s', async (_, given, category) => {
  const { guidance, id, answer, kivo } = await open({ prompts: menu });
  answer(given);
  expect(await guidance.suggest({ agentId: id, prompt: 'Prune' })).toEqual({ category });
  kivo.enabled = false;
  expect(await guidance.suggest({ agentId: id, prompt: 'Prune' })).toEqual({ category: null });
  expect(kivo.choose).toHaveBeenCalledOnce();
});
