import { expect, test, vi } from 'vitest';
import { openTestHost } from './host.fixture.js';

test('quitting lets a run end, and keeps how it ended', async () => {
  const host = await openTestHost();
  const target = { id: 'dar-idovad', name: 'Ask', kind: 'ask' };
  const { id } = await host.data('execution.start', { target, prompt: 'Count the files.', intent: 'conversation' });
  const worker = await host.started();
  const hasQuit = vi.fn();
  const closing = host.close({ workers: 'asked' }).then(hasQuit);
  await vi.waitFor(() => expect(worker.heard.at(-1)).toMatchObject({ type: 'abort' }));
  worker.say({ type: 'text', delta: 'There are 12' });
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(hasQuit).not.toHaveBeenCalled();
  worker.say({ type: 'cancelled' });
  await closing;

  const { data } = await openTestHost({ folder: host.directory });
  const { executions } = await data('execution.list', { agentId: target.id });
  expect(executions).toMatchObject([{ id, status: 'cancelled' }]);
});
