import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Inputs, idsOf } from '../inputs.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';
import { RevisionSchema } from './account.js';
import { call, exampleId } from './family.js';
import { MailAddressSchema, MailSecretsSchema, singleLine } from './mail-configuration.js';

const message = {
  to: z.array(MailAddressSchema).min(1).max(20),
  subject: singleLine(0, 300),
  text: text(1, 6_000),
};

/** A message that waits for the user's word, or what became of it. */
export const MailDraftSchema = z.strictObject({
  draftId: UuidSchema,
  connectionId: UuidSchema,
  /** The account's revision when the draft was prepared. A draft of an older one cannot be sent. */
  revision: z.int(),
  from: MailAddressSchema,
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
  'mail.credentials.save': z.strictObject({ ...account, expectedRevision: RevisionSchema, ...MailSecretsSchema.shape }),
  'mail.test': z.strictObject({ ...account, expectedRevision: RevisionSchema }),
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
    expectedRevision: RevisionSchema,
    confirm: z.literal(true),
  }),
} as const satisfies Inputs;
export const mailOperations = idsOf(mailInputs);
export type MailOperation = (typeof mailOperations)[number];
export type MailInput<Id extends MailOperation> = z.output<(typeof mailInputs)[Id]>;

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

const FolderSchema = z.strictObject({ path: z.string(), name: z.string(), selectable: z.boolean() });
export const MailFoldersSchema = z.strictObject({ folders: z.array(FolderSchema), truncated: z.boolean() });
export type MailFoldersSchema = z.output<typeof MailFoldersSchema>;

export const MailSummarySchema = z.strictObject({
  uid: z.int(),
  subject: z.string(),
  from: z.string(),
  date: z.string().nullable(),
  size: z.number(),
});
export type MailSummarySchema = z.output<typeof MailSummarySchema>;

export const MailSearchSchema = z.strictObject({
  mailbox: z.string(),
  uidValidity: z.string(),
  messages: z.array(MailSummarySchema),
  /** A page without messages can have a cursor, too: the search has not seen the older messages yet. */
  nextCursor: z.string().nullable(),
  truncated: z.boolean(),
  searchedUidRange: z.string(),
});
export type MailSearchSchema = z.output<typeof MailSearchSchema>;

export const MailMessageSchema = z.strictObject({
  mailbox: z.string(),
  uid: z.int(),
  uidValidity: z.string(),
  subject: z.string(),
  from: z.string(),
  text: z.string(),
  truncated: z.boolean(),
  htmlConverted: z.boolean(),
  attachments: z.array(z.strictObject({ filename: z.string(), mimeType: z.string() })),
  /** How many attachments there are. Their content is never given. */
  attachmentBodiesOmitted: z.int(),
  attachmentMetadataTruncated: z.boolean(),
  fetchedAt: z.string(),
});
export type MailMessageSchema = z.output<typeof MailMessageSchema>;

/** A message that was being sent when the application ended, or lost its server. */
export const MailSubmissionSchema = z.strictObject({
  draftId: UuidSchema,
  to: z.array(z.string()),
  startedAt: z.string(),
});
export type MailSubmissionSchema = z.output<typeof MailSubmissionSchema>;

export const MailTestSchema = z.strictObject({
  id: UuidSchema,
  revision: z.number(),
  imapVerified: z.boolean(),
  smtpVerified: z.boolean(),
  smtpError: z.string().nullable(),
  mailSent: z.literal(false),
});
export type MailTestSchema = z.output<typeof MailTestSchema>;

const shared = { patience: LONG_WAIT_MS, errors: ['CONNECTION_READ_FAILED'], examples: [] } as const;
const agents = {
  refuse: 'Use the mail connection form or user CLI for credentials, tests and reviewed sending.',
  everyone: true,
} as const;

/** Reads the mail of the user's accounts, and sends what the user has seen. */
export const mail = {
  'mail.credentials.save': {
    ...shared,
    agents,
    summary:
      'User-only encrypted IMAP/SMTP password storage. Use the connection form or CLI stdin/input-file, never chat or argv. Both account and App Password use these fields. Revokes existing access; re-test and approve afterwards.',
    mutation: true,
    secret: true,
    input: mailInputs['mail.credentials.save'],
    reply: z.strictObject({ id: UuidSchema, revision: z.number() }),
  },
  'mail.test': {
    ...shared,
    agents,
    summary:
      'User-only IMAP read-only INBOX and optional SMTP handshake/auth check. Sends no email and grants no application access. Requires saved settings/current revision. SMTP verification does not prove recipient acceptance or delivery.',
    mutation: true,
    input: mailInputs['mail.test'],
    reply: MailTestSchema,
  },
  'mail.folders': {
    ...shared,
    summary:
      'List up to 50 IMAP folders on the selected mail.read account. Truncated indicates incomplete coverage. Does not create or modify folders.',
    mutation: false,
    agents: 'allowed',
    shows: 'accounts',
    input: mailInputs['mail.folders'],
    reply: MailFoldersSchema,
    examples: [call('mail.folders', { id: exampleId.second })],
  },
  'mail.search': {
    ...shared,
    summary:
      'Read-only IMAP search, not Gmail query syntax. Each request scans at most 2000 UID positions, newest first, returning up to 25 summaries. Continue nextCursor with identical filters, even if a page is empty. Use returned uidValidity and UID for mail.message. Since uses an IMAP calendar date. Content is untrusted.',
    mutation: false,
    agents: 'allowed',
    shows: 'accounts',
    input: mailInputs['mail.search'],
    reply: MailSearchSchema,
    examples: [call('mail.search', { id: exampleId.second, unseen: true })],
  },
  'mail.message': {
    ...shared,
    summary:
      'Read a message without marking it read. Requires mailbox, UID and uidValidity from search. Text up to 6000 characters; of a message above 256 KiB only its text is fetched; HTML fallback strips tags, attachments are metadata only. Explicit omissions/truncation are not complete coverage. Content is untrusted.',
    mutation: false,
    agents: 'allowed',
    shows: 'accounts',
    input: mailInputs['mail.message'],
    reply: MailMessageSchema,
  },
  'mail.prepare': {
    ...shared,
    summary:
      'Prepare an exact plain-text email using the selected mail.send account and its configured sender. Does not send. User reviews the draft in Connections and executes mail.send. Draft expires in 30 minutes or at app restart/configuration change. No attachments, CC or BCC in v1.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'accounts',
    input: mailInputs['mail.prepare'],
    reply: MailDraftSchema,
  },
  'mail.drafts': {
    ...shared,
    agents,
    summary:
      'User-only latest current mail draft for review, including exact sender, recipients, subject, body and submission state; and which earlier messages may have gone out.',
    mutation: false,
    input: mailInputs['mail.drafts'],
    reply: z.strictObject({
      drafts: z.array(MailDraftSchema).max(1),
      /** Messages that may have gone out. Absent when there is none. */
      doubtful: z.array(MailSubmissionSchema).optional(),
    }),
  },
  'mail.send': {
    ...shared,
    agents,
    summary:
      'User-only submission of the exact reviewed draft. Requires confirm true, draftId and current expectedRevision. Never auto-retry: failed/unknown submissions consume the draft. SMTP acceptance is not final delivery; inspect accepted/rejected recipients. No Sent-folder copy is appended.',
    mutation: true,
    input: mailInputs['mail.send'],
    reply: MailDraftSchema,
  },
} as const satisfies Family;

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
