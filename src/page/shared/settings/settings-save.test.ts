import { expect, test, vi } from 'vitest';
import { defaultModelProfile } from '../../../contracts/models/provider.js';
import { FakeHost, refusal } from '../bridge.fixture.js';
import type { SettingChange } from './save-changes.js';
import { SettingsSave } from './settings-save.js';

const long = `lab/${'m'.repeat(90)}`;
const pages = { start: [`${long}-mini`], next: [long, 'gpt-5'] };

/** A dialog in which these changes are pending, the first one the oldest. */
function dialog(...changes: (SettingChange | undefined | Error)[]) {
  const host = new FakeHost();
  host.answers['agents.update'] = () => host.agents[0] ?? refusal('AGENT_NOT_FOUND', 'agents.update');
  host.answers['provider.models'] = ({ provider = '', cursor }) => {
    const models = cursor ? pages.next : pages.start;
    return { provider, models, nextCursor: cursor ? null : 'next', complete: !!cursor, total: 3 };
  };
  const save = new SettingsSave(host.api);
  changes.forEach((change, order) => {
    const request = () => {
      if (change instanceof Error) throw change;
      return change;
    };
    // The map has them the other way round: only their time counts.
    save.drafts.set(`${changes.length - order}`, { key: '', order, request });
  });
  const written = () => host.requests.filter(({ operation }) => /update$/.test(operation));
  return { host, save, written, onDone: vi.fn() };
}

const settings = (input: object): SettingChange => ({ operation: 'settings.update', input });
const profile = (input: object): SettingChange => ({
  operation: 'provider.configure',
  input: { tier: 'low', ...input },
});
const agent = (expectedRevision: number, patch: object): SettingChange => ({
  operation: 'agents.update',
  input: { agentId: 'a', expectedRevision, patch },
});

const saved = defaultModelProfile;
test.each<[string, (SettingChange | undefined)[], object[]]>([
  ['nothing without a change', [undefined], []],
  [
    'the later of two values for one field',
    [settings({ workspaceName: 'Old', outputDiagnostics: false }), settings({ workspaceName: 'New' })],
    [settings({ workspaceName: 'New', outputDiagnostics: false })],
  ],
  [
    'all profiles when one has changed, with a model from a later page, and the default tier of another',
    [profile({ provider: 'openai', model: long }), profile({ tier: 'high', setDefault: true })],
    [
      settings({
        modelProfiles: { high: saved, medium: saved, low: { ...saved, provider: 'openai', model: long } },
        defaultTier: 'high',
      }),
    ],
  ],
  [
    'only the default tier when no profile has changed',
    [profile({ setDefault: true })],
    [settings({ defaultTier: 'low' })],
  ],
  [
    'one agent with what all sections want, as the first one saw it',
    [agent(3, { name: 'A', new: true }), settings({ workspaceName: 'Not this' }), agent(4, { name: 'B' })],
    [agent(3, { name: 'B', new: true })],
  ],
])('writes %s', async (_, changes, requests) => {
  const { save, written, onDone } = dialog(...changes);
  await save.run(onDone);
  expect(save.store.state.error).toBe('');
  expect(written()).toEqual(requests);
  expect(onDone).toHaveBeenCalledOnce();
});

test.each([
  [
    'a section refuses',
    [settings({ workspaceName: 'New' }), new Error('A name is required.')],
    'A name is required.',
    {},
  ],
  [
    'a model is only part of a known one',
    [settings({ workspaceName: 'New' }), profile({ model: 'gpt' })],
    'The selected model is not available.',
    { 'low-model': true },
  ],
])('writes nothing when %s, and can be tried again', async (_, changes, error, faults) => {
  const { save, written, onDone } = dialog(...changes);
  await save.run(onDone);
  expect(written()).toEqual([]);
  expect(onDone).not.toHaveBeenCalled();
  expect(save.store.state).toMatchObject({ busy: undefined, saved: false, error });
  expect(save.store.state.faults).toEqual(faults);
  save.drafts.delete('1');
  await save.run(onDone);
  expect(written()).toEqual([settings({ workspaceName: 'New' })]);
});

test('tries again only what follows the writing once that has succeeded', async () => {
  const { save, written, onDone } = dialog(settings({ workspaceName: 'New' }));
  const afterSave = vi.fn().mockRejectedValueOnce(new Error('Not now.'));
  await save.run(onDone, afterSave);
  expect(save.store.state).toMatchObject({
    saved: true,
    error: expect.stringMatching(/^Settings saved\. .* Not now\.$/),
  });
  await save.run(onDone, afterSave);
  expect([written().length, afterSave.mock.calls.length, onDone.mock.calls.length]).toEqual([1, 2, 1]);
});
