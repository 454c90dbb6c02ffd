import { expect, test } from 'vitest';
import { accountsOfTask, type TaskAccount } from './task-accounts.js';

const account = (id: string, changes: Partial<TaskAccount> = {}): TaskAccount => ({
  ...{ id, label: id, connectorId: id.replace(/\d/, ''), connectorEnabled: true, available: true },
  ...changes,
});
const lost = { available: false };
const disabled = { available: false, connectorEnabled: false };

test.each<[string, TaskAccount[], string[], Partial<ReturnType<typeof accountsOfTask>>]>([
  ['the only account of a service is inherited', [account('mail1')], [], { selected: ['mail1'], services: [] }],
  [
    'one of several has to be chosen',
    [account('mail1'), account('mail2'), account('sql')],
    [],
    { selected: ['sql'], services: ['mail'], isUndecided: true, isMissing: false },
  ],
  [
    'what was chosen is enough',
    [account('mail1'), account('mail2')],
    ['mail2'],
    { selected: ['mail2'], services: ['mail'], isUndecided: false, isMissing: false },
  ],
  [
    'nothing takes the place of a chosen account that was lost, which can be given up for another one',
    [account('mail1', lost), account('mail2')],
    ['mail1'],
    { selected: ['mail1'], services: ['mail'], isMissing: true },
  ],
  [
    'without another one there is nothing to choose',
    [account('mail1', lost)],
    ['mail1'],
    { selected: ['mail1'], services: [], isUndecided: false, isMissing: true },
  ],
  ['a chosen account may be gone altogether', [account('sql')], ['x'], { selected: ['x', 'sql'], isMissing: true }],
  [
    'accounts of other agents take no part, unless they are chosen',
    [account('mail1', disabled), account('mail2', disabled)],
    ['mail2'],
    { accounts: [account('mail2', disabled)], selected: ['mail2'], isMissing: true },
  ],
  [
    'the shared service is never shown',
    [account('vopra')],
    ['vopra'],
    { accounts: [], selected: [], isMissing: false },
  ],
])('%s', (_, rows, chosen, expected) => {
  expect(accountsOfTask(rows, chosen)).toMatchObject(expected);
});
