import { setImmediate } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { idle, openTestShell } from './desktop.fixture.js';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
});
afterEach(() => void vi.useRealTimers());

/** A shell whose executions belong to an agent of the same name, with the main window hidden. */
async function openHidden(options?: Parameters<typeof openTestShell>[0]) {
  const test = await openTestShell(options);
  test.service.follow({
    ...idle,
    status: (id) => (id === 'forgotten' ? idle.status(id) : { target: { id: `agent-${id}` } }),
  });
  await test.desktop.window('main').hide();
  const end = (type: 'completed' | 'failed', executionId: string) => {
    const event = type === 'failed' ? ({ code: 'EXECUTION_FAILED', message: '' } as const) : {};
    test.shell.executionEvent({ type, executionId, ...event } as never);
  };
  const bodies = () => test.desktop.notices.map(({ body }) => body);
  return { ...test, end, bodies };
}

test('what ends within a moment is one notice, and its click leads to the last', async () => {
  const { desktop, end, bodies } = await openHidden();
  await desktop.call('main', 'desktopReady');
  end('completed', '1');
  vi.advanceTimersByTime(1_400);
  end('failed', '2');
  end('completed', '1'); // told a second time
  vi.advanceTimersByTime(100);
  end('completed', 'forgotten');
  vi.advanceTimersByTime(1_500);
  expect(bodies()).toEqual(['2 work updates. Open Ulmira to review.', 'Background work completed']);

  desktop.notices[0]?.onClicked();
  await setImmediate();
  const target = { agentId: 'agent-2', executionId: '2', workspace: null };
  expect([desktop.seen, desktop.window('main').heard('onDesktopNavigate')]).toEqual([['main'], [target]]);
  desktop.notices[1]?.onClicked();
  await setImmediate();
  expect(desktop.window('main').heard('onDesktopNavigate')).toHaveLength(1);
});

test('success is not told to who is watching, failure is', async () => {
  const { desktop, end, bodies } = await openHidden();
  await desktop.window('main').show();
  end('completed', '1');
  end('failed', '1');
  vi.advanceTimersByTime(1_500);
  expect(bodies()).toEqual(['Work needs attention']);
});

test('a click waits for unlocking and for the page', async () => {
  const { desktop, service, end } = await openHidden();
  await service.changePassword('', 'cat');
  await service.lockNow();
  end('failed', '1');
  vi.advanceTimersByTime(1_500);
  desktop.notices[0]?.onClicked();
  await setImmediate();
  expect(desktop.seen).toEqual(['desktopLock']);
  await service.unlock('cat');
  expect(desktop.window('main').heard('onDesktopNavigate')).toEqual([]);
  await desktop.call('main', 'desktopReady');
  expect(desktop.window('main').heard('onDesktopNavigate')).toHaveLength(1);
});

test('a click opens a window that was closed, and waits for its page', async () => {
  const { desktop, end } = await openHidden();
  await desktop.call('main', 'desktopReady');
  await desktop.window('main').close();
  end('completed', '1');
  vi.advanceTimersByTime(1_500);
  desktop.notices[0]?.onClicked();
  await setImmediate();
  expect(desktop.window('main').heard('onDesktopNavigate')).toEqual([]);
  await desktop.call('main', 'desktopReady');
  expect(desktop.window('main').heard('onDesktopNavigate')).toHaveLength(1);
});

test('a scheduled run is told of only when it did not start', async () => {
  const { desktop, service, settings, bodies } = await openHidden();
  settings.workspaceDirectory = '/lab';
  const run = { agentId: 'a', status: 'failed', outputPath: 'schedules/7/result.json' };
  service.notices.hearRun({ ...run, executionId: '1' });
  service.notices.hearRun({ ...run, executionId: null, status: 'cancelled' });
  service.notices.hearRun({ ...run, executionId: null });
  vi.advanceTimersByTime(1_500);
  expect(bodies()).toEqual(['Scheduled work could not start']);
  await desktop.call('main', 'desktopReady');
  desktop.notices[0]?.onClicked();
  await setImmediate();
  const target = { agentId: 'a', executionId: '', outputPath: 'schedules/7/result.md', workspace: '/lab' };
  expect(desktop.window('main').heard('onDesktopNavigate')).toEqual([target]);
});

test('at most 32 notices stay, and none while the application is locked', async () => {
  const { desktop, service } = await openHidden();
  for (let count = 0; count < 33; count++) service.notices.test();
  const takenBack = () => desktop.notices.filter((notice) => notice.takenBack).length;
  expect([takenBack(), desktop.notices[0]?.takenBack]).toEqual([1, true]);
  expect(service.status().notificationStatus).toBe('submitted');
  desktop.notices[32]?.onShown();
  expect(service.status().notificationStatus).toBe('shown');
  await service.changePassword('', 'cat');
  await service.lockNow();
  expect(takenBack()).toBe(33);
});
