import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Inputs, idsOf } from '../inputs.js';
import { jsonBytes } from '../request.js';
import { HostSchema, PortSchema } from '../server-address.js';
import { text } from '../text.js';

const revision = z.int().min(1);
/** Line breaks and NUL would smuggle headers or commands into the mail protocols. */
const singleLine = (min: number, max: number) => text(min, max).regex(/^[^\r\n\0]*$/, 'Use a single line of text.');
const address = z.email({ pattern: /^[A-Za-z0-9.!#$%&'*+/=?^_`{|}~-]+@(?:[A-Za-z0-9-]+\.)+[A-Za-z]{2,}$/ });

const username = singleLine(1, 320);
const server = {
  host: HostSchema,
  port: PortSchema,
  security: z.enum(['tls', 'starttls']),
  /** One more authority to trust; certificates are always verified. */
  ca: text(0, 8_000).optional(),
};

const smtp = z
  .strictObject({
    ...server,
    security: z.enum(['tls', 'starttls', 'none']),
    authentication: z.enum(['password', 'app-password', 'none']),
    username: username.optional(),
  })
  .refine(({ authentication, username }) => authentication === 'none' || username !== undefined, {
    error: 'SMTP username required',
    path: ['username'],
  })
  .refine(({ authentication, security }) => authentication === 'none' || security !== 'none', {
    error: 'Plaintext allowed only for unauthenticated relay',
    path: ['security'],
  });

/** Without `smtp` the account can only read. */
export const MailConfigurationSchema = z
  .strictObject({
    email: address.max(320),
    imap: z.strictObject({ ...server, username, authentication: z.enum(['password', 'app-password']) }),
    smtp: smtp.optional(),
  })
  .refine((configuration) => jsonBytes(configuration) <= 6_000, 'Mail configuration must fit 6000 UTF-8 bytes');
export type MailConfigurationSchema = z.output<typeof MailConfigurationSchema>;

const password = text(1, 1_000);
export const MailSecretsSchema = z.strictObject({ imapPassword: password, smtpPassword: password.optional() });
export type MailSecretsSchema = z.output<typeof MailSecretsSchema>;

const message = {
  to: z.array(address).min(1).max(20),
  subject: singleLine(0, 300),
  text: text(1, 6_000),
};

/** A message that waits for the user's word, or what became of it. */
export const MailDraftSchema = z.strictObject({
  draftId: UuidSchema,
  connectionId: UuidSchema,
  /** The account's revision when the draft was prepared. A draft of an older one cannot be sent. */
  revision: z.int(),
  from: address,
  ...message,
  expiresAt: z.string(),
  state: z.enum(['prepared', 'submitting', 'accepted', 'failed-or-unknown']),
  accepted: z.array(z.string()),
  rejected: z.array(z.string()),
});
export type MailDraftSchema = z.output<typeof MailDraftSchema>;

const account = { id: UuidSchema };
const mailbox = singleLine(1, 500).default('INBOX');

export const mailInputs = {
  'mail.credentials.save': z.strictObject({ ...account, expectedRevision: revision, ...MailSecretsSchema.shape }),
  'mail.test': z.strictObject({ ...account, expectedRevision: revision }),
  'mail.folders': z.strictObject(account),
  'mail.search': z.strictObject({
    ...account,
    mailbox,
    from: text(0, 320).optional(),
    subject: text(0, 300).optional(),
    since: z.iso.date().optional(),
    unseen: z.boolean().optional(),
    cursor: text(1, 500).optional(),
    limit: z.int().min(1).max(25).default(10),
  }),
  'mail.message': z.strictObject({
    ...account,
    mailbox,
    uid: z.int().min(1),
    uidValidity: z.string().regex(/^\d+$/, 'Use decimal digits.'),
  }),
  'mail.prepare': z.strictObject({ ...account, ...message }),
  'mail.drafts': z.strictObject(account),
  'mail.send': z.strictObject({
    ...account,
    draftId: UuidSchema,
    expectedRevision: revision,
    confirm: z.literal(true),
  }),
} as const satisfies Inputs;
export const mailOperations = idsOf(mailInputs);
export type MailOperation = (typeof mailOperations)[number];

/** All that a running agent may call. */
export const mailAgentOperations = [
  'mail.folders',
  'mail.search',
  'mail.message',
  'mail.prepare',
] as const satisfies readonly MailOperation[];

const sending: ReadonlySet<MailOperation> = new Set<MailOperation>(['mail.prepare', 'mail.send', 'mail.drafts']);
/** The capability of the account that an operation needs. */
export const mailCapability = (operation: MailOperation): 'mail.read' | 'mail.send' =>
  sending.has(operation) ? 'mail.send' : 'mail.read';

export const mailConnector = {
  id: 'standard-mail',
  pluginId: 'standard-mail',
  version: '1',
  label: 'Standard mail',
  capabilities: [
    { id: 'mail.read', label: 'Read mail through IMAP', requiredScopes: ['mail.read'], access: 'read' as const },
    {
      id: 'mail.send',
      label: 'Prepare and send mail through SMTP',
      requiredScopes: ['mail.send'],
      access: 'write' as const,
    },
  ],
};
