/*
 * Runs sample inputs through the input schemas of the desktop operations and compares what comes
 * out, with `undefined` standing for a refusal.
 */
import { expect, test } from 'vitest';
import { desktop } from './desktop.js';

test.each([
  ['desktop.password', { newPassword: 'x' }, { currentPassword: '', newPassword: 'x' }],
  ['desktop.password', { currentPassword: ' x ', newPassword: null }, { currentPassword: ' x ', newPassword: null }],
  ['desktop.password', { newPassword: '' }, undefined],
  ['desktop.password', { currentPassword: 'x' }, undefined],
  ['desktop.unlock', { password: '' }, undefined],
  ['desktop.status', { verbose: true }, undefined],
] as const)('%s takes %j as %j', (id, input, accepted) => {
  // `safeParse` leaves `data` undefined when it fails, so one comparison serves accepted and
  // refused inputs.
  expect(desktop[id].input.safeParse(input).data).toEqual(accepted);
});
