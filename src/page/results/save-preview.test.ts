import { expect, test } from 'vitest';
import { FakeHost } from '../shared/bridge.fixture.js';
import { createBridge } from '../shared/bridge.js';
import { savePreview } from './save-preview.js';

test.each([
  ['Roses & thorns: 3×', /^saved-previews\/Roses-thorns-3--[0-9a-f]{12}\.md$/],
  ['a'.repeat(70), /^saved-previews\/a{60}-[0-9a-f]{12}\.md$/],
  ['?!', /^saved-previews\/--[0-9a-f]{12}\.md$/],
])('what no execution has kept is saved under its title "%s"', async (title, path) => {
  const asked: unknown[] = [];
  const invoke = async (request: unknown) => {
    asked.push(request);
    return { ok: true, data: { path: 'x' } } as const;
  };
  const api = createBridge({ ...new FakeHost().object, invoke });
  const preview = { id: 'p', kind: 'text', title, content: 'Water.' } as const;
  await savePreview(api, preview, {});
  expect(asked).toEqual([
    {
      operation: 'output.write',
      input: { path: expect.stringMatching(path), content: 'Water.' },
      idempotencyKey: expect.stringMatching(/^save-preview-[0-9a-f]{64}$/),
    },
  ]);
});
