import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { jsonBytes } from '../request.js';
import { text, trimmedText } from '../text.js';

const name = z.string().regex(/^[a-z][a-z0-9_.-]{0,79}$/, 'Invalid rule name');
const attributes = z.record(name, text(0, 160));

/** Of which system a message tells: the vopra service itself, or a switch whose messages it passes on. */
export const SyslogDialect = z.enum(['vopra', 'switch-syslog']);
export type SyslogDialect = z.output<typeof SyslogDialect>;

/** A rule of the workspace's own. Digests are made of its JSON text, so the order of the fields stays. */
export const CatalogRuleSchema = z
  .strictObject({
    id: name,
    /** The rule whose event type this one extends. */
    extends: name.optional(),
    source: SyslogDialect,
    eventType: name,
    description: trimmedText(1, 200),
    /** The literal message, with `{field}` for each word that varies. */
    template: trimmedText(3, 500),
    /** What every match says beside the words captured. */
    attributes: attributes.refine((map) => Object.keys(map).length <= 8, 'Use at most 8 attributes.'),
    positives: z
      .array(z.strictObject({ message: text(0, 1_000), attributes }))
      .min(1)
      .max(8),
    negatives: z.array(text(1, 1_000)).min(1).max(8),
  })
  .refine((rule) => jsonBytes(rule) <= 3_500, 'Rule including examples must fit 3500 bytes');
export type CatalogRuleSchema = z.output<typeof CatalogRuleSchema>;

const action = <Name extends string, Fields extends z.ZodRawShape>(name: Name, fields: Fields) =>
  z.strictObject({ action: z.literal(name), ...fields });

export const CatalogInput = z.discriminatedUnion('action', [
  action('inspect', { offset: z.int().min(0).default(0) }),
  action('propose', { rule: CatalogRuleSchema }),
  action('validate', { proposalId: z.string(), runId: UuidSchema }),
  action('activate', { proposalId: z.string(), validationId: z.string(), expectedVersion: z.string() }),
  action('rollback', { expectedVersion: z.string(), targetVersion: z.string() }),
]);
export type CatalogInput = z.output<typeof CatalogInput>;

export const CatalogResponse = z.strictObject({
  /** The version of the rules in force. */
  version: z.string(),
  proposalId: z.string().optional(),
  validationId: z.string().optional(),
  valid: z.boolean().optional(),
  issues: z.array(z.string()).optional(),
  /** The events of the run that the proposed rule would match. */
  matched: z.number().optional(),
  items: z.array(z.strictObject({ proposalId: z.string(), rule: CatalogRuleSchema, active: z.boolean() })).optional(),
  nextOffset: z.number().nullable().optional(),
  /** The versions that a rollback can name. */
  versions: z.array(z.string()).optional(),
});
export type CatalogResponse = z.output<typeof CatalogResponse>;
