import { expect, test } from 'vitest';
import type { HandoffRecord, HandoffResult } from '../store/handoff-record.js';
import { handoffStatus, shortStatus, statusLine } from './handoff-status.js';

const target = { id: 'n', name: 'Navigator', kind: 'agent', description: '' } as const;

test.each<[HandoffRecord['status'], HandoffResult['status'] | undefined, string, string, string]>([
  ['preparing', undefined, 'running', 'Connecting you to Navigator…', 'Connecting…'],
  ['starting', 'running', 'running', 'Waiting for Navigator to start…', 'Connecting…'],
  ['starting', 'stopping', 'stopping', 'Stopping…', 'Stopping…'],
  ['accepted', 'running', 'running', 'Reading…', 'Working…'],
  ['accepted', 'succeeded', 'succeeded', 'Response ready', 'Received'],
  ['accepted', 'cancelled', 'cancelled', 'Stopped · response may be incomplete', 'Stopped'],
  ['accepted', 'failed', 'failed', 'Task failed · response may be incomplete', 'Needs attention'],
  ['failed', 'running', 'failed', 'Handoff needs attention', 'Needs attention'],
])('%s, result %s', (status, result, overall, line, short) => {
  const record: HandoffRecord = {
    id: 'e1',
    source: target,
    destination: target,
    summary: '',
    status,
    ...(result && { result: { status: result, text: '', progress: 'Reading…', outputs: [] } }),
  };
  expect([handoffStatus(record), statusLine(record), shortStatus(record)]).toEqual([overall, line, short]);
});
