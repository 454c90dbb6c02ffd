import { expect, onTestFinished, test, vi } from 'vitest';
import type { ExecutionEvent } from '../../../contracts/executions/execution-event.js';
import { REMOVED_OUTPUT_GROUP } from '../../../contracts/outputs/output-listing.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { OutputHost } from '../output-host.fixture.js';
import { OutputView } from './output-view.js';

async function open(files: number) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const host = new OutputHost();
  for (let number = 1; number <= files; number++) host.write(`${number}.md`, `# ${number}`, 'a');
  const view = new OutputView(host.api, 'a');
  onTestFinished(view.start());
  await vi.advanceTimersByTimeAsync(0);
  return {
    host,
    view,
    paths: () => view.state.entries.map(({ path }) => path),
    say: (type: ExecutionEvent['type']) => host.send('onExecutionEvent', { type, executionId: 'e1' } as ExecutionEvent),
    /** How often the folder has been looked at. */
    looks: () =>
      host.requests.filter(({ operation, input }) => operation === 'output.list' && !('cursor' in (input as object)))
        .length,
  };
}

/** Each request takes so long from now on. */
function slow({ host }: Awaited<ReturnType<typeof open>>, ms: number): void {
  const { 'output.list': list } = host.answers;
  host.answers['output.list'] = async (input) => {
    const answer = list?.(input);
    await new Promise((resolve) => setTimeout(resolve, ms));
    return answer ?? refusal('INTERNAL_ERROR', 'output.list');
  };
}

test('what is listed stays while it is read again, and a burst of events is one reason to look', async () => {
  const output = await open(12);
  const { view, host, say, looks, paths } = output;
  expect([paths().length, view.state.selected]).toEqual([12, '12.md']);
  const { entries } = view.state;
  for (let event = 0; event < 10; event++) {
    say('output');
    say('text');
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(300);
  expect(looks()).toBe(2);
  expect(view.state.entries).toBe(entries); // nothing is drawn again

  slow(output, 50);
  host.write('13.md', 'New', 'a');
  say('completed');
  await vi.advanceTimersByTimeAsync(360);
  expect(paths()).toHaveLength(12); // the second page is still to come
  await vi.advanceTimersByTimeAsync(50);
  expect([paths()[0], view.state.selected]).toEqual(['13.md', '12.md']);
});

test('a large folder shows its beginning at once, and rests while agents go on writing', async () => {
  const output = await open(0);
  const { view, host, say, looks, paths } = output;
  for (let number = 0; number < 60; number++) host.write(`${number}.md`, '', 'a');
  slow(output, 100);
  view.openGroup(undefined);
  view.openGroup('a');
  await vi.advanceTimersByTimeAsync(100);
  expect([paths().length, view.state.isComplete]).toEqual([10, false]);
  await vi.advanceTimersByTimeAsync(500);
  expect([paths().length, view.state.isComplete]).toEqual([60, true]);

  const before = looks();
  for (let second = 0; second < 30; second++) {
    say('output');
    await vi.advanceTimersByTimeAsync(1_000);
  }
  expect(looks() - before).toBeLessThan(6);
  expect(looks() - before).toBeGreaterThan(2);
});

test('only the latest look counts; the one before it is dropped at once', async () => {
  const output = await open(30);
  const { view, host, paths } = output;
  host.write('other.md', '', null);
  slow(output, 100);
  view.refresh();
  await vi.advanceTimersByTimeAsync(50);
  view.openGroup(null);
  await vi.advanceTimersByTimeAsync(1_000);
  expect(paths()).toEqual(['other.md']);
  expect(host.requests.filter(({ input }) => (input as { cursor?: string }).cursor === '20')).toHaveLength(1); // the first look's
});

test('the files of an agent that is deleted are among those of removed agents', async () => {
  const { view, host } = await open(1);
  host.write('removed/x/1.md', '', null);
  const event = { workspaceDirectory: null, kind: 'deleted' } as const;
  host.send('onAgentStateChanged', { ...event, agentId: 'b' });
  expect(view.state.group).toBe('a');
  host.send('onAgentStateChanged', { ...event, agentId: 'a' });
  expect(view.state).toMatchObject({ group: REMOVED_OUTPUT_GROUP, selected: undefined });
  await vi.advanceTimersByTimeAsync(0);
  expect(view.state.selected).toBe('removed/x/1.md');
});

test('a failed look tells why, and takes nothing away', async () => {
  const { view, host, paths } = await open(2);
  host.answers['output.list'] = () => refusal('OUTPUT_WRITE_FAILED', 'output.list', 'The disk is gone.');
  view.refresh();
  await vi.advanceTimersByTimeAsync(0);
  expect([view.state.error, paths()]).toEqual([expect.stringContaining('The disk is gone.'), ['2.md', '1.md']]);
});

test('a file that was found among all groups is shown in its own', async () => {
  const { view, host } = await open(2);
  host.write('removed/x/old.md', '', null);
  for (const [path, group] of [
    ['1.md', 'a'],
    ['removed/x/old.md', REMOVED_OUTPUT_GROUP],
  ] as const) {
    view.openGroup(undefined);
    await vi.advanceTimersByTimeAsync(0);
    view.find(path);
    expect(view.state).toMatchObject({ group, selected: path, flat: true });
  }
});
