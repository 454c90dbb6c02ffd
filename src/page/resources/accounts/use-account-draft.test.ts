import { expect, test } from 'vitest';
import { merged } from './use-account-draft.js';

const smtp = { host: 'smtp.example.com', port: 587 };
const before = { label: 'Work', imap: { host: 'imap.example.com', port: 993 }, smtp };

test.each([
  ['nothing typed', before, { ...before, label: 'Home' }, { ...before, label: 'Home' }],
  [
    'another field',
    { ...before, label: 'Mine' },
    { ...before, smtp: undefined },
    { ...before, label: 'Mine', smtp: undefined },
  ],
  [
    'a field beside it',
    { ...before, imap: { ...before.imap, port: 143 } },
    { ...before, imap: { host: 'mail.example.com', port: 993 } },
    { ...before, imap: { host: 'mail.example.com', port: 143 } },
  ],
  ['the same field', { ...before, label: 'Mine' }, { ...before, label: 'Home' }, { ...before, label: 'Mine' }],
  [
    'what is gone',
    { ...before, smtp: { ...smtp, port: 25 } },
    { ...before, smtp: undefined },
    { ...before, smtp: { ...smtp, port: 25 } },
  ],
])('with %s, a change from elsewhere takes nothing from the user', (_, typed, now, expected) => {
  expect(merged<object>(typed, before, now)).toEqual(expected);
});
