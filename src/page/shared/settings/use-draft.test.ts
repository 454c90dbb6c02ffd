import { expect, test } from 'vitest';
import { follow } from './use-draft.js';

const saved = { warming: 'off', notices: false };
const fresh = { warming: 'idle', notices: false };

test.each([
  ['follows until it is edited', { ...saved }, fresh],
  ['keeps what was edited', { ...saved, notices: true }, { ...saved, notices: true }],
  ['is untouched again once it says what was saved meanwhile', fresh, fresh],
])('a draft %s', (_, draft, next) => {
  expect(follow({ saved, draft }, fresh)).toEqual({ saved: fresh, draft: next });
});
