/*
 * Holds the shapes of the desktop settings and status, and the contract of the operations on the
 * desktop window. Each operation spreads `plain` and then states what differs. Unless it says
 * otherwise, it takes an empty object, replies with the desktop status and lists no errors of its
 * own; none of them lifts the refusal to agents.
 */
import { z } from 'zod';
import type { Family } from '../operation.js';

/**
 * `autoHideMinutes` is a whole number from 0 to 1,440, the minutes of one day.
 */
export const DesktopSettingsSchema = z.strictObject({
  keepRunning: z.boolean(),
  autoHideMinutes: z.int().min(0).max(1_440),
  lockOnHide: z.boolean(),
  notifyCompleted: z.boolean(),
  notifyFailed: z.boolean(),
});
export type DesktopSettingsSchema = z.output<typeof DesktopSettingsSchema>;

/**
 * The type comes from the schema, so a setting that is required there must get its default here
 * before this compiles.
 */
export const defaultDesktopSettings: DesktopSettingsSchema = {
  keepRunning: true,
  autoHideMinutes: 0,
  lockOnHide: true,
  notifyCompleted: true,
  notifyFailed: true,
};

/**
 * `submitted` and `shown` are kept apart because handing over a notification does not prove that
 * the system displayed it.
 */
export const DesktopStatusSchema = z.strictObject({
  locked: z.boolean(),
  passwordSet: z.boolean(),
  trayAvailable: z.boolean(),
  notificationSupported: z.boolean(),
  notificationStatus: z.enum(['not-tested', 'submitted', 'shown', 'failed', 'unsupported']),
  retryAfterSeconds: z.number(),
  idleSeconds: z.number(),
  visible: z.boolean(),
});
export type DesktopStatusSchema = z.output<typeof DesktopStatusSchema>;

/**
 * The spread has to stay first in each operation, since later keys win. Placed last, it would give
 * `desktop.unlock` an empty input again, and the strict object would then refuse the password.
 */
const plain = {
  agents: { refuse: 'Desktop controls are user-only.', everyone: true },
  input: z.strictObject({}),
  reply: DesktopStatusSchema,
  errors: [],
  examples: [],
} as const;

/**
 * In `desktop.password` an omitted `currentPassword` becomes an empty string, but `newPassword`
 * must be present: null removes the password, and an empty string is refused.
 */
export const desktop = {
  'desktop.status': {
    ...plain,
    summary:
      'Inspect desktop visibility security and notification submission state. Submitted is not proof of OS display. Application lock does not encrypt files or secure the OS account.',
    mutation: false,
    examples: ["ruruvevev call desktop.status '{}'"],
  },
  'desktop.hide': {
    ...plain,
    summary:
      'Hide the desktop while work continues; falls back to normal minimize without a tray. Locks when configured with a password.',
    mutation: true,
  },
  'desktop.show': {
    ...plain,
    summary: 'Restore desktop or show unlock screen. Never bypasses application lock.',
    mutation: true,
  },
  'desktop.lock': {
    ...plain,
    summary: 'Lock all application content windows; requires a saved password. Background work continues.',
    mutation: true,
  },
  'desktop.unlock': {
    ...plain,
    summary:
      'Unlock with password. Use stdin/input-file, never argv. Failed attempts are throttled. Does not grant OS access.',
    mutation: true,
    secret: true,
    input: z.strictObject({ password: z.string().min(1) }),
    examples: ['ruruvevev call desktop.unlock --stdin'],
  },
  'desktop.password': {
    ...plain,
    summary:
      'Set/change/remove application password (any nonempty length); newPassword null removes it. Existing password required for changes. Use stdin/input-file. User-only; never include passwords in prompts. Verify passwordSet using desktop.status. On forgotten password see local recovery guide.',
    mutation: true,
    secret: true,
    input: z.strictObject({ currentPassword: z.string().default(''), newPassword: z.string().min(1).nullable() }),
    examples: ['ruruvevev call desktop.password --stdin'],
  },
  'desktop.security': {
    ...plain,
    summary: 'Open separate password settings window with Save/Cancel; locked app shows unlock first.',
    mutation: true,
  },
  'desktop.notification.test': {
    ...plain,
    summary:
      'Submit a generic native test notification. Check notificationStatus and visually verify in OS; permissions/Focus can prevent delivery.',
    mutation: true,
  },
} as const satisfies Family;
