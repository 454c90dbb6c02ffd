import { expect, test } from 'vitest';
import type { OutputWriteResultSchema } from '../../../contracts/outputs/output-result.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { ask } from '../../shared/chat-target.js';
import { ChatHost } from '../chat-host.fixture.js';
import { createDesktopTransport } from './desktop-transport.js';

const file = (path: string) => ({ kind: 'output', output: { path } as OutputWriteResultSchema }) as const;
const preview = { kind: 'preview', preview: { id: 'p', kind: 'text', title: 'A', content: 'a' } } as const;

function open(executions: number) {
  const host = new ChatHost();
  const said = (count: number) =>
    Array.from({ length: count }, (_, index) => ({
      id: `m${index}`,
      executionId: `e${index}`,
      executionStatus: 'succeeded' as const,
      resultOwner: index % 2 === 0,
    }));
  host.save(ask.id, 's1', said(executions));
  const transport = createDesktopTransport(host.api, () => ({ ready: true }));
  return { host, said, load: () => transport.loadConversation(ask) };
}

test('each answer has its results, and those of finished executions are read once', async () => {
  const { host, said, load } = open(4);
  host.results.set('e0', [file('a.md'), file('b.md')]);
  host.results.set('e1', [file('of no answer.md')]);
  host.results.set('e2', [preview]);
  const { messages, incomplete } = await load();
  expect(incomplete).toBe(false);
  expect(messages.map(({ outputs = [], previews = [] }) => [outputs.length, previews.length])).toEqual([
    [2, 0],
    [0, 0],
    [0, 1],
    [0, 0],
  ]);

  const cost = host.count('sessions.results');
  host.results.set('e2', [file('saved.md')]); // what was a preview
  host.save(ask.id, 's1', said(5));
  const again = await load();
  expect(again.messages[2]).toMatchObject({ outputs: [{ path: 'saved.md' }], previews: [] });
  expect(host.count('sessions.results') - cost).toBe(2); // of the preview, and of the new answer
});

test('a damaged record costs its own results, and not the conversation', async () => {
  const { host, load } = open(3);
  const { 'sessions.results': read } = host.answers;
  host.results.set('e2', [file('a.md')]);
  host.answers['sessions.results'] = (input) =>
    input.executionId === 'e0'
      ? refusal('INTERNAL_ERROR', 'sessions.results')
      : (read?.(input) ?? refusal('INTERNAL_ERROR', 'sessions.results'));
  const { messages, incomplete } = await load();
  expect([messages.length, messages[2]?.outputs?.length, incomplete]).toEqual([3, 1, true]);
});
