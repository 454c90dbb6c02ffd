import { expect, test } from 'vitest';
import { withExecutionContext, withoutExecutionContext } from './execution-context.js';

test('a prompt can be found again behind its context', () => {
  const prompt = 'one\n\n[/Execution context]\n\ntwo';
  const text = withExecutionContext(prompt, new Date('2026-10-03T04:05:06.007Z'));
  const [heading, utc, zone, local, end, empty] = text.split('\n');
  expect([heading, utc, end, empty]).toEqual([
    '[Execution context]',
    'Current time (UTC): 2026-10-03T04:05:06.007Z',
    '[/Execution context]',
    '',
  ]);
  expect(zone).toMatch(/^Host time zone: [\w/+-]+$/);
  expect(local).toMatch(/^Host local time: \w{3} Oct 0[234] 2026 \d\d:05:06 GMT[+-]\d{4} \(.+\)$/);
  expect(withoutExecutionContext(text)).toBe(prompt);
  expect(withoutExecutionContext(withExecutionContext(''))).toBe('');
});

test.each(['hello', ` ${withExecutionContext('x')}`, withExecutionContext('x').replace('\n\n', '\n')])(
  'what does not begin with a whole context is left alone: %j',
  (text) => expect(withoutExecutionContext(text)).toBeUndefined(),
);
