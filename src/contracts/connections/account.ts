import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { text, trimmedText } from '../text.js';
import { CapabilityEvidenceSchema, ConfigurationSchema, IdentifierSchema } from './connector.js';
import { DatabaseConfigurationSchema } from './database.js';
import { MailConfigurationSchema } from './mail-configuration.js';

/** The vopra service has one account in the whole application. */
export const VOPRA_CONNECTION_ID = '00000000-0000-4000-8000-000000000001';

export const RevisionSchema = z.int().min(1);
const GenerationSchema = z.int().min(0);
const CapabilitiesSchema = z.array(IdentifierSchema).min(1).max(50);

/** The user's word that every agent may use these capabilities of the account, as it is signed in now. */
export const ApplicationConnectionGrantSchema = z.strictObject({
  id: UuidSchema,
  scope: z.literal('all-agents-and-profiles'),
  approvedAt: z.iso.datetime(),
  authorizationGeneration: GenerationSchema,
  capabilities: CapabilitiesSchema,
});
export type ApplicationConnectionGrantSchema = z.output<typeof ApplicationConnectionGrantSchema>;

const settings = {
  configuration: ConfigurationSchema.optional(),
  databaseConfiguration: DatabaseConfigurationSchema.optional(),
  mailConfiguration: MailConfigurationSchema.optional(),
};

const summary = {
  id: UuidSchema,
  connectorId: IdentifierSchema,
  ...settings,
  label: text(1, 100),
  accountEmail: z.email().max(320).optional(),
  revision: RevisionSchema,
  enabled: z.boolean(),
  auth: z.enum(['needs-login', 'authorized']),
  /** Rises whenever the account is signed in anew or set up differently: what was approved before no longer counts. */
  authorizationGeneration: GenerationSchema.default(0),
  /** The agent that last asked for the account, and for what. */
  connectRequest: z
    .strictObject({ agentId: text(1, 100), capabilities: CapabilitiesSchema })
    .nullable()
    .optional(),
};
const updatedAt = z.iso.datetime();

/** One sign-in of the user at one outside service, as it is stored. Passwords and tokens are elsewhere. */
export const ConnectionSchema = z.strictObject({
  ...summary,
  /** A digest of the session that was last proved. */
  sessionIdentity: DigestSchema.nullable().optional(),
  /** From the first approval on, only the approval for all agents counts. */
  applicationAccessManaged: z.boolean().optional(),
  applicationGrant: ApplicationConnectionGrantSchema.nullable().optional(),
  grantedScopes: z.array(text(1, 500)).max(100),
  evidence: z.array(CapabilityEvidenceSchema).max(50),
  checkedConnectorVersion: text(0, 100).nullable(),
  updatedAt,
});
export type ConnectionSchema = z.output<typeof ConnectionSchema>;

/** All that leaves the host of an account; other fields are dropped. */
export const connectionSummarySchema = z.object({ ...summary, updatedAt });
export type connectionSummarySchema = z.output<typeof connectionSummarySchema>;

export const ConnectionCreateSchema = z.strictObject({
  id: UuidSchema,
  connectorId: IdentifierSchema,
  ...settings,
  label: trimmedText(1, 100),
});
export type ConnectionCreateSchema = z.output<typeof ConnectionCreateSchema>;

export const ConnectionConfigureSchema = z.strictObject({
  id: UuidSchema,
  expectedRevision: RevisionSchema,
  ...settings,
  label: trimmedText(1, 100).optional(),
  enabled: z.boolean().optional(),
});
export type ConnectionConfigureSchema = z.output<typeof ConnectionConfigureSchema>;
