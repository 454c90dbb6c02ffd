import { expect, test } from 'vitest';
import type { MessageReceiptSchema } from '../contracts/executions/execution-message.js';
import { ExecutionInputs } from './execution-inputs.js';

type Mode = MessageReceiptSchema['mode'];

/** A session that queues every text in words of its own, until it stops reading. */
function begin(rewrite = (text: string) => text) {
  const queues: Record<Mode, string[]> = { steer: [], followUp: [] };
  const take = (mode: Mode) => async (text: string) => {
    if (text === 'broken') throw new Error('No.');
    queues[mode].push(rewrite(text));
    inputs.queueUpdated(queues.steer, queues.followUp);
    return 'queued' as const;
  };
  const session = {
    isStreaming: true,
    steer: take('steer'),
    followUp: take('followUp'),
    clearQueue: () => Object.assign(queues, { steer: [], followUp: [] }),
  };
  const receipts: string[] = [];
  const inputs = new ExecutionInputs(session, ({ messageId, status }) => receipts.push(`${messageId} ${status}`));
  const submit = (mode: Mode, messageId: string, text = messageId) =>
    inputs.submit({ executionId: 'one', messageId, mode, text });
  return { session, queues, inputs, receipts, submit };
}

test('a text is recognised as the session wrote it, and steering comes before later tasks of the same words', async () => {
  const { inputs, receipts, submit } = begin((text) => `<${text}>`);
  submit('followUp', 'task', 'Shorter');
  submit('steer', 'hint', 'Shorter');
  await new Promise(setImmediate);
  expect(inputs.delivered('Shorter')).toBeUndefined();
  expect(inputs.delivered('<Shorter>')).toBe('Shorter');
  expect(inputs.delivered('<Shorter>')).toBe('Shorter');
  expect(receipts).toEqual(['task queued', 'hint queued', 'hint delivered', 'task delivered']);
});

test('what was not read when the run ends is cancelled, and later words are refused', async () => {
  const { session, queues, inputs, receipts, submit } = begin();
  submit('steer', 'broken');
  submit('steer', 'hint');
  submit('followUp', 'task');
  submit('steer', 'hint');
  await new Promise(setImmediate);
  submit('steer', 'in hand');
  await inputs.close();
  expect(queues).toEqual({ steer: [], followUp: [] });
  submit('steer', 'late');
  session.isStreaming = false;
  await inputs.close();
  expect(receipts).toEqual([
    'broken rejected',
    'hint queued',
    'task queued',
    'in hand rejected',
    'hint cancelled',
    'task cancelled',
    'late rejected',
  ]);
});
