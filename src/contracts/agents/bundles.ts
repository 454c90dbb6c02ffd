import { z } from 'zod';
import { DigestSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';
import { AgentSelectSchema } from './agent-changes.js';
import { configurationRules } from './agent-configuration.js';

/** An absolute path of any system, since the user may name a place on another one by mistake. */
const path = text(1, 1_000).regex(/^(\/|\\\\|[A-Za-z]:[/\\])/, 'Use an absolute file path.');

export const AgentExportSchema = AgentSelectSchema.extend({ path });
export type AgentExportSchema = z.output<typeof AgentExportSchema>;

export const AgentImportPreviewSchema = z.strictObject({ path });
export type AgentImportPreviewSchema = z.output<typeof AgentImportPreviewSchema>;

/** What the user has decided after the preview. Whatever is not confirmed stays off. */
export const AgentImportReviewSchema = z.strictObject({
  digest: DigestSchema.describe('The digest that the preview gave. Another file is refused.'),
  connections: z
    .record(z.string(), z.string())
    .default({})
    .describe('Leave it empty: import neither creates nor assigns accounts.'),
  plugins: z.array(z.string()).default([]).describe('Roots of the plug-ins that the Agent may load.'),
  bash: z.boolean().default(false),
  coding: configurationRules.coding.optional(),
  inputs: configurationRules.inputs.default([]),
  ontologyAccess: configurationRules.ontologyAccess
    .optional()
    .describe('Without it, the Agent gets what the file asks for, but for read-write: then it reads.'),
});
export type AgentImportReviewSchema = z.output<typeof AgentImportReviewSchema>;

export const AgentImportSchema = z.strictObject({ path, review: AgentImportReviewSchema });
export type AgentImportSchema = z.output<typeof AgentImportSchema>;

export const AgentTransferResultSchema = z.strictObject({
  agentId: z.string(),
  path: z.string(),
  /** Where the whole explanation and all checks stand. */
  notesPath: z.string(),
  checks: z.array(z.string()),
  message: z.string(),
});
export type AgentTransferResultSchema = z.output<typeof AgentTransferResultSchema>;

const named = { id: z.string(), label: z.string() };

/** Long texts and lists are shortened until a reply holds them; `notes` tells of it. */
export const AgentImportPreviewResultSchema = z.strictObject({
  digest: z.string(),
  name: z.string(),
  version: z.int(),
  connections: z.array(
    z.strictObject({
      ...named,
      connectorId: z.string(),
      capabilities: z.array(z.string()),
      account: z.string().optional(),
      /** The user's own accounts at the same service. */
      candidates: z.array(z.strictObject(named)),
    }),
  ),
  plugins: z.array(
    z.strictObject({ root: z.string(), label: z.string(), enabled: z.boolean(), resolution: z.string() }),
  ),
  skills: z.array(z.strictObject({ version: z.string(), source: z.string(), enabled: z.boolean() })),
  bash: z.boolean(),
  coding: configurationRules.coding.optional(),
  inputs: z.array(z.string()),
  ontologyAccess: configurationRules.ontologyAccess,
  notes: z.string(),
});
export type AgentImportPreviewResultSchema = z.output<typeof AgentImportPreviewResultSchema>;

const common = {
  agents: { refuse: 'Use the user UI or CLI for Agent transfer.' },
  shows: 'nothing',
  patience: LONG_WAIT_MS,
  errors: [],
} as const;

const file = '/absolute/path/agent.kestrov';
const digest = '0123456789abcdef'.repeat(4);

export const bundles = {
  'agents.export': {
    ...common,
    summary:
      'Copy an Agent into a new file that other installations can import. For the window and the command line of the user. Its resources and selected shared plug-ins go along, and a list of the accounts that it used, without their settings or secrets. An existing file is never overwritten.',
    mutation: true,
    needs: ['workspace', 'selections'],
    input: AgentExportSchema,
    reply: AgentTransferResultSchema,
    constraints: [
      'A local file of at most 128 MiB with at most 20000 files. It explains itself in its notes.',
      'The selected shared plug-ins and the local coding resources are copied. Files with the names of credentials, symbolic links, the data of projects, conversations, memory and schedules stay, and the notes say so.',
      'The built-in tools come from the application that receives the Agent. The same files do not guarantee the same answers.',
    ],
    examples: [`ruruvevev call agents.export '{"agentId":"<id>","path":"${file}"}'`],
  },
  'agents.import.preview': {
    ...common,
    summary:
      'Check the file of an exported Agent and show how it would fit into this installation. Changes nothing and runs none of its code.',
    mutation: false,
    needs: ['workspace'],
    input: AgentImportPreviewSchema,
    reply: AgentImportPreviewResultSchema,
    constraints: [
      'The digest goes into the review of agents.import, which refuses a file that has changed since.',
      'Connections are requirements that inform. The import never creates, changes or assigns an account; the imported Agent checks the local ones and guides the setup.',
      'Labels describe accounts and do not prove who they are.',
    ],
    examples: [`ruruvevev call agents.import.preview '{"path":"${file}"}'`],
  },
  'agents.import': {
    ...common,
    summary:
      'Make a new Agent of an exported one that the user has reviewed and trusts. For the window and the command line of the user. Bash, a coding project and inputs stay off unless the review confirms them. Credentials are never part of the file.',
    mutation: true,
    takes: 'agent',
    needs: ['workspace', 'selections'],
    repeat: 'receipted',
    tells: 'changed',
    input: AgentImportSchema,
    reply: AgentTransferResultSchema,
    constraints: [
      'An idempotency key is required. After an interruption, repeat the request with the same file, key and review: it goes on where it stopped, and makes one Agent. Some copied dependencies may remain.',
      'Paths and hashes are checked before anything is written. The Agent gets an identity of its own; existing Agents and connections stay as they are.',
      'A plug-in that is installed already with the same bytes is used as it is. Another one of the same name is copied switched off.',
      'No imported code runs during the import, and no programs are installed. The reply has at most ten checks; the file at notesPath has all.',
    ],
    examples: [
      `ruruvevev call agents.import '{"path":"${file}","review":{"digest":"${digest}","connections":{},"plugins":[],"bash":false,"inputs":[]}}' --idempotency-key import-1`,
    ],
  },
} as const satisfies Family;
