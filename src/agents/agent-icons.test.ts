import { beforeEach, expect, test, vi } from 'vitest';
import type { Kivo } from '../models/service.js';
import { type AgentIcons, createAgentIcons } from './agent-icons.js';
import { pickGroupIcon } from './icon-choice.js';
import type { AgentStore } from './store/agent-store.js';
import { openTestWorkspace } from './workspace.fixture.js';

type Answer = Awaited<ReturnType<Kivo['choose']>>;
const chooser = (answer: Answer, enabled = true) => ({ enabled, choose: vi.fn(async () => answer) });

test.each<[string, boolean, Answer, object]>([
  ['nobody to ask', false, null, { icon: null, reason: 'kivo-not-configured' }],
  ['no answer', true, null, { icon: null, reason: 'kivo-unavailable' }],
  ['an answer outside the catalogue', true, { choice: 'x', confidence: 1 }, { icon: null, reason: 'kivo-unavailable' }],
  ['just sure enough', true, { choice: 'emoji:📊', confidence: 0.25 }, { icon: 'emoji:📊', reason: null }],
  ['not sure enough', true, { choice: 'emoji:📊', confidence: 0.2499 }, { icon: null, reason: 'low-confidence' }],
  ['no number', true, { choice: 'emoji:📊', confidence: Number.NaN }, { icon: null, reason: 'low-confidence' }],
])('an icon is suggested or its absence explained: %s', async (_, enabled, answer, expected) => {
  const kivo = chooser(answer, enabled);
  expect(await pickGroupIcon(kivo, 'Lab')).toEqual(expected);
  expect(kivo.choose).toHaveBeenCalledTimes(enabled ? 1 : 0);
});

let agents: AgentStore;
let icons: AgentIcons;
let choose: () => Promise<Answer>;
const changed = vi.fn();
beforeEach(async () => {
  ({ agents } = await openTestWorkspace());
  changed.mockReset();
  icons = createAgentIcons({ enabled: true, choose: () => choose() }, agents, changed);
});

const sure = async (choice: string) => ({ choice, confidence: 1 });

test('a new agent gets its icon in the background, unless it has changed or has one by then', async () => {
  const agent = await agents.create({ name: 'Report' }, 'report');
  const rename = () => agents.update({ agentId: agent.id, expectedRevision: 1, patch: { name: 'Weekly' } });
  choose = async () => {
    await rename();
    return sure('emoji:🚀');
  };
  icons.fill(agent);
  await vi.waitFor(async () => expect((await agents.get(agent.id)).revision).toBe(2));

  choose = () => sure('emoji:📊');
  icons.fill(await agents.get(agent.id));
  await vi.waitFor(() => expect(changed).toHaveBeenCalledExactlyOnceWith(agent.id));
  expect(await agents.get(agent.id)).toMatchObject({ icon: 'emoji:📊', revision: 2 });
});

test('a refresh replaces the icon of a user agent, or says why it does not', async () => {
  const { id } = await agents.create({ name: 'Report' }, 'report');
  choose = () => sure('emoji:🚀');
  await expect(icons.refresh('dar-idovad', 1)).rejects.toMatchObject({ code: 'AGENT_PROTECTED' });
  await expect(icons.refresh(id, 2)).rejects.toMatchObject({ code: 'AGENT_CONFLICT' });
  const refreshed = { agentId: id, revision: 1, icon: 'emoji:🚀', refreshed: true, reason: null };
  expect(await icons.refresh(id, 1)).toEqual(refreshed);
  choose = async () => null;
  expect(await icons.refresh(id, 1)).toEqual({ ...refreshed, refreshed: false, reason: 'kivo-unavailable' });
  choose = async () => {
    await agents.update({ agentId: id, expectedRevision: 1, patch: { new: true } });
    return sure('emoji:📊');
  };
  await expect(icons.refresh(id, 1)).rejects.toMatchObject({
    detail: 'Agent changed during icon refresh. Inspect it and retry.',
  });
  expect(await agents.get(id)).toMatchObject({ icon: 'emoji:🚀' });
});
