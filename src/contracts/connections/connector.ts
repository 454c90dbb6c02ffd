import { z } from 'zod';
import { text } from '../text.js';

export const IdentifierSchema = z.string().regex(/^[A-Za-z0-9._-]{1,100}$/, 'Invalid identifier');

const ConfigurationValueSchema = z.string().regex(/^[A-Za-z0-9._-]{1,120}$/, 'Invalid configuration value');
/** What the user sets of an account beside its sign-in. Nothing in it is secret. */
export const ConfigurationSchema = z
  .record(IdentifierSchema, ConfigurationValueSchema)
  .refine((fields) => Object.keys(fields).length <= 4, 'At most four configuration fields');
export type ConfigurationSchema = z.output<typeof ConfigurationSchema>;

export const CapabilitySchema = z.strictObject({
  id: IdentifierSchema,
  label: text(1, 100),
  /** The permissions that the sign-in must hold. */
  requiredScopes: z.array(text(1, 500)).max(30),
  access: z.enum(['read', 'write']),
});
export type CapabilitySchema = z.output<typeof CapabilitySchema>;

/** What the accounts of one outside service can do. */
export const ConnectorSchema = z.strictObject({
  id: IdentifierSchema,
  /** The package that the user switches on and off as a whole. */
  pluginId: IdentifierSchema,
  /** What a check has found counts for this version alone. */
  version: text(1, 100),
  label: text(1, 100),
  capabilities: z.array(CapabilitySchema).max(50),
  configurationFields: z
    .array(
      z.strictObject({
        key: IdentifierSchema,
        label: text(1, 80),
        required: z.boolean(),
        choices: z.array(ConfigurationValueSchema).max(10).optional(),
      }),
    )
    .max(4)
    .optional(),
});
export type ConnectorSchema = z.output<typeof ConnectorSchema>;

export const CapabilityNextActionSchema = z.enum([
  'none',
  'sign-in',
  'review-permissions',
  'contact-administrator',
  'check',
  'enable',
]);

/** What a check has found. It holds these fixed values only: nothing that a provider has said, and no credential. */
export const CapabilityEvidenceSchema = z
  .strictObject({
    capabilityId: IdentifierSchema,
    status: z.enum(['available', 'missing-scope', 'admin-required', 'unreachable', 'needs-login', 'error']),
    checkedAt: z.iso.datetime(),
    expiresAt: z.iso.datetime(),
    code: z.enum([
      'verified',
      'scope-required',
      'admin-consent-required',
      'network-failed',
      'credential-rejected',
      'check-failed',
      'requires-target-write-trial',
      'session-verified-target-required',
    ]),
  })
  .refine(({ checkedAt, expiresAt }) => Date.parse(expiresAt) > Date.parse(checkedAt), {
    error: 'Evidence must expire after its check',
    path: ['expiresAt'],
  })
  .refine(({ status, code }) => (status === 'admin-required') === (code === 'admin-consent-required'), {
    error: 'Administrator evidence must use its matching code',
    path: ['code'],
  });
export type CapabilityEvidenceSchema = z.output<typeof CapabilityEvidenceSchema>;

/** A capability of one account as it stands now. */
export const CapabilityStatusSchema = z.strictObject({
  capabilityId: z.string(),
  label: z.string(),
  status: z.enum([
    'disabled',
    'needs-login',
    'missing-scope',
    'unknown',
    'stale',
    'available',
    'admin-required',
    'unreachable',
    'error',
  ]),
  missingScopes: z.array(z.string()),
  nextAction: CapabilityNextActionSchema,
  evidence: CapabilityEvidenceSchema.nullable(),
});
export type CapabilityStatusSchema = z.output<typeof CapabilityStatusSchema>;
