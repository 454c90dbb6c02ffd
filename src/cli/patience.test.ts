import { expect, it } from 'vitest';
import { patienceFor } from './patience.js';

it.each([
  ['settings.get', 5],
  ['skills.library.list', 5],
  ['vopra.auth.login', 30],
  ['execution.start', 130],
  ['mail.send', 130],
  ['skills.credentials.login', 130],
  ['connections.changes.execute', 130],
])('gives %s %i seconds', (operation, seconds) => {
  expect(patienceFor(operation)).toBe(seconds * 1_000);
});
