import { expect, test } from 'vitest';
import { toolActivity, toolActivityOutcome, toolActivityResult } from './tool-activity.js';

test.each([
  ['read', { path: 'a' }, 'read', 'Reading a file…'],
  ['render_ui', {}, 'create', 'Running render_ui…'],
  ['connector_read', { operation: 'agents.list' }, 'action', 'Running connector_read…'],
  ['constructor', null, 'action', 'Running constructor…'],
  ['two words', [], 'action', 'Running tool…'],
  ['ruruvevev', { operation: 'agents.create' }, 'create', 'Creating an Agent…'],
  ['ruruvevev', { operation: 'schedules.create' }, 'create', 'Running schedules.create…'],
  ['ruruvevev', { operation: 'not an id' }, 'action', 'Running ruruvevev…'],
  [
    'ruruvevev',
    { operation: 'operations.describe', input: { operation: 'agents.list' } },
    'read',
    'Reading instructions: finding agents…',
  ],
  [
    'ruruvevev',
    { operation: 'operations.describe', input: { operation: 'schedules.create' } },
    'read',
    'Reading application instructions…',
  ],
])('%s with %j is shown as "%s": %s', (tool, args, category, running) => {
  expect(toolActivity(tool, args)).toMatchObject({ category, running });
});

const refused = (code: string, more = {}) => ({ details: { ok: false, error: { code, ...more } } });
test.each([
  ['read', { details: { ok: true } }, false, 'File read'],
  ['read', {}, true, 'Could not read the file'],
  ['bash', refused('EXIT_1'), false, 'Command failed (EXIT_1)'],
  ['bash', refused('not an id'), false, 'Command failed'],
  [
    'bash',
    refused('BASH_TIMEOUT', { timeoutSeconds: 300 }),
    true,
    'Command timed out after 300 seconds and was stopped',
  ],
  ['bash', refused('BASH_TIMEOUT', { timeoutSeconds: 301 }), true, 'Command failed (BASH_TIMEOUT)'],
  ['bash', refused('BASH_TIMEOUT'), true, 'Command failed (BASH_TIMEOUT)'],
])('%s that answered %j (error: %s) ends as "%s"', (tool, result, isError, label) => {
  const activity = toolActivity(tool, {});
  expect(toolActivityResult(activity, result, isError)).toBe(label);
  expect(toolActivityOutcome(result, isError)).toBe(label === 'File read' ? 'succeeded' : 'failed');
});
