import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { text, trimmedText } from '../text.js';

export const PiPluginSource = trimmedText(1, 400).regex(
  /^(npm:|git:|\/|[A-Za-z]:[\\/])[^\r\n\0]*$/,
  'Use npm:package@version, git:repository, or an absolute local path.',
);
export type PiPluginSource = z.output<typeof PiPluginSource>;

/** What callers see of an installation. Its store keeps more, which this record drops. */
export const PiPluginSchema = z.object({
  id: UuidSchema,
  source: PiPluginSource,
  status: z.enum(['installing', 'cancelling', 'installed', 'failed', 'cancelled', 'interrupted', 'removed']),
  /** Whether agents that select the plug-in load it in their next executions. */
  enabled: z.boolean(),
  message: text(0, 500),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type PiPluginSchema = z.output<typeof PiPluginSchema>;

export const PiPluginListInput = z.strictObject({ offset: z.int().min(0).default(0) });
export type PiPluginListInput = z.output<typeof PiPluginListInput>;

export const PiPluginListResult = z.object({
  items: z.array(PiPluginSchema).max(5),
  nextOffset: z.int().nullable(),
});
export type PiPluginListResult = z.output<typeof PiPluginListResult>;

export const PiPluginInstallSchema = z.strictObject({ source: PiPluginSource });
export type PiPluginInstallSchema = z.output<typeof PiPluginInstallSchema>;

export const PiPluginSelect = z.strictObject({ id: UuidSchema });
export type PiPluginSelect = z.output<typeof PiPluginSelect>;

export const PiPluginConfigureSchema = PiPluginSelect.extend({ enabled: z.boolean() });
export type PiPluginConfigureSchema = z.output<typeof PiPluginConfigureSchema>;

const usersOnly = {
  refuse: 'Install and manage trusted Pi plugins in Resources or the user CLI.',
  everyone: true,
} as const;
const needs = ['selections'] as const;
const errors = [] as const;
const selected = `'{"id":"00000000-0000-4000-8000-000000000001"}'`;

export const piPlugins = {
  'pi.plugins.list': {
    summary:
      'List application-wide Pi installation receipts, including the bundled default web-search plugin, five per page. Follow nextOffset; enabled plugins load only in Agents that select them.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    needs,
    input: PiPluginListInput,
    reply: PiPluginListResult,
    errors,
    examples: ["ruruvevev call pi.plugins.list '{}'"],
  },
  'pi.plugins.install': {
    summary:
      'User only: install and enable a trusted Pi npm/git/local package available in Global Resources. Users select it per Agent. Requires idempotencyKey; returns an asynchronous receipt. Poll inspect. Native npm/git prerequisites apply; package scripts run with desktop-user access.',
    mutation: true,
    agents: usersOnly,
    needs,
    repeat: 'receipted',
    needsKey: 'Supply a key for this installation; reuse it only for retries.',
    input: PiPluginInstallSchema,
    reply: PiPluginSchema,
    errors,
    examples: [
      `ruruvevev call pi.plugins.install '{"source":"/absolute/path/to/pi-package"}' --idempotency-key install-1`,
    ],
  },
  'pi.plugins.inspect': {
    summary:
      'Inspect an installation receipt. Installed verifies discoverable Pi resources, not extension execution or terminal UI compatibility. Failed/interrupted attempts may retain cache files; retry install with a new key.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    needs,
    input: PiPluginSelect,
    reply: PiPluginSchema,
    errors,
    examples: [`ruruvevev call pi.plugins.inspect ${selected}`],
  },
  'pi.plugins.configure': {
    summary:
      'User only: enable or disable an installed shared Pi plugin for subsequent Agent executions. Running executions retain loaded code.',
    mutation: true,
    agents: usersOnly,
    needs,
    input: PiPluginConfigureSchema,
    reply: PiPluginSchema,
    errors,
    examples: [`ruruvevev call pi.plugins.configure '{"id":"00000000-0000-4000-8000-000000000001","enabled":false}'`],
  },
  'pi.plugins.cancel': {
    summary:
      'User only: cancel activation of a pending installation. Waits for the native installer to finish; cannot undo its scripts or downloaded files. Poll inspect until cancelled.',
    mutation: true,
    agents: usersOnly,
    needs,
    input: PiPluginSelect,
    reply: PiPluginSchema,
    errors,
    examples: [`ruruvevev call pi.plugins.cancel ${selected}`],
  },
  'pi.plugins.remove': {
    summary:
      'User only: remove a completed installation from runtime selection. Cache files and receipts remain; running executions retain loaded code.',
    mutation: true,
    agents: usersOnly,
    needs,
    input: PiPluginSelect,
    reply: PiPluginSchema,
    errors,
    examples: [`ruruvevev call pi.plugins.remove ${selected}`],
  },
} as const satisfies Family;
