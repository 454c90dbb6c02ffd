import { z } from 'zod';
import { DigestSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { text } from '../text.js';
import { AgentSelectSchema, seenAgent } from './agent-changes.js';
import { pageEnd } from './agent-list.js';
import { agentErrors as errors } from './agents.js';

const path = (form: RegExp, message?: string) =>
  text(1, 240)
    .regex(form, message)
    .refine(
      (path) => path.split('/').every((part) => !['', '.', '..'].includes(part)),
      'No traversal or empty path components.',
    );

/** A file that callers may write, relative to the agent's folder. */
export const ResourcePathSchema = path(
  /^(AGENTS\.md|(skills|scripts)\/[A-Za-z0-9_./ -]+)$/,
  'Use AGENTS.md or a file beneath skills/ or scripts/.',
);

/** Whether the versions of an agent hold a file of this name. Skills of the library, and clones, have versions of their own. */
export const isVersionedPath = (path: string): boolean =>
  ResourcePathSchema.safeParse(path).success &&
  !path.startsWith('skills/library-') &&
  !/\/\.git[ .]*(\/|$)/i.test(path); // Git programs refuse a version with such a file, however it is written

/** Product skills and built-in files, which callers may only read. */
const readOnlyPath = path(/^(MANIFEST\.md|(predefine-skills\/[a-z0-9-]+|docs)\/[A-Za-z0-9_./ -]+)$/);

/** What a change expects to replace; null when there must be no file yet. */
export const replacedHash = DigestSchema.nullable();
/** The most text that one request carries. */
export const resourceContent = text(0, 3_000);

export const ResourceListSchema = AgentSelectSchema.extend({ offset: z.int().min(0).default(0) });
export type ResourceListSchema = z.output<typeof ResourceListSchema>;

export const ResourceReadSchema = AgentSelectSchema.extend({
  path: z.union([ResourcePathSchema, readOnlyPath]),
  /** Counted in characters of the text. */
  offset: z.int().min(0).default(0),
  expectedHash: DigestSchema.optional(),
});
export type ResourceReadSchema = z.output<typeof ResourceReadSchema>;

export const resourceChange = z.strictObject({ ...seenAgent, path: ResourcePathSchema });

export const ResourceWriteSchema = resourceChange.extend({ expectedHash: replacedHash, content: resourceContent });
export type ResourceWriteSchema = z.output<typeof ResourceWriteSchema>;

export const ResourceRemoveSchema = resourceChange.extend({ expectedHash: DigestSchema });
export type ResourceRemoveSchema = z.output<typeof ResourceRemoveSchema>;

/** A file as the agent has it now: its hash guards every change. */
export const ResourceEntrySchema = z.strictObject({ path: z.string(), bytes: z.int(), sha256: z.string() });
export type ResourceEntrySchema = z.output<typeof ResourceEntrySchema>;

export const ResourceListPageSchema = z.strictObject({ resources: z.array(ResourceEntrySchema), ...pageEnd });
export type ResourceListPageSchema = z.output<typeof ResourceListPageSchema>;

export const ResourceTextPageSchema = z.strictObject({
  path: z.string(),
  sha256: z.string(),
  totalBytes: z.int(),
  content: z.string(),
  ...pageEnd,
});
export type ResourceTextPageSchema = z.output<typeof ResourceTextPageSchema>;

export const ResourceSavedSchema = z.strictObject({ path: z.string(), sha256: z.string(), totalBytes: z.int() });
export type ResourceSavedSchema = z.output<typeof ResourceSavedSchema>;

export const resources = {
  'resources.write': {
    summary:
      'Save one short instruction, skill or script file of an Agent after checking that nobody has changed it. The host computes its SHA-256.',
    mutation: true,
    changes: 'texts',
    agents: 'allowed',
    shows: 'nothing',
    needs: ['workspace'],
    tells: 'changed',
    input: ResourceWriteSchema,
    reply: ResourceSavedSchema,
    errors,
    constraints: [
      'Only Agents that the user owns. The text may have 3000 characters, and the whole request must keep to 32768 bytes; larger files go through resources.begin.',
      "Give the Agent's current revision and the file's current hash, null for a new file. Never give the new hash. The revision stays as it is.",
      'Sending the same text again does no harm. Changes apply from the next execution on.',
      'A SKILL.md begins with front matter that gives a name and a description. Without them it is refused.',
    ],
    examples: [
      `ruruvevev call resources.write '{"agentId":"<id>","path":"skills/report/SKILL.md","expectedRevision":1,"expectedHash":null,"content":"---\\nname: report\\ndescription: How to write a report.\\n---\\n# Report guide"}'`,
    ],
  },
  'resources.list': {
    summary: 'List the instruction, skill and script files of an Agent with their current hashes.',
    mutation: false,
    agents: 'allowed',
    shows: 'texts',
    needs: ['workspace'],
    input: ResourceListSchema,
    reply: ResourceListPageSchema,
    errors,
    constraints: [
      'Five files a page: continue at nextOffset. An Agent has at most 256 files of its own.',
      'A symbolic link among them is not followed: it makes the listing fail.',
    ],
    examples: [`ruruvevev call resources.list '{"agentId":"<id>"}'`],
  },
  'resources.read': {
    summary: 'Read one file of an Agent page by page, and notice when it changes in between.',
    mutation: false,
    agents: 'allowed',
    shows: 'texts',
    needs: ['workspace'],
    input: ResourceReadSchema,
    reply: ResourceTextPageSchema,
    errors,
    constraints: [
      'Read on at nextOffset and pass the sha256 of the first page as expectedHash: a file that has changed is then refused.',
      'Offsets count UTF-16 units. The joined pages give the text.',
      'Credentials never belong into these files.',
    ],
    examples: [`ruruvevev call resources.read '{"agentId":"<id>","path":"AGENTS.md"}'`],
  },
  'resources.remove': {
    summary: 'Delete one skill or script file of a user Agent, provided that its hash is still the expected one.',
    mutation: true,
    changes: 'texts',
    agents: 'allowed',
    shows: 'nothing',
    needs: ['workspace'],
    tells: 'changed',
    input: ResourceRemoveSchema,
    reply: z.strictObject({ path: z.string(), removed: z.boolean() }),
    errors,
    constraints: [
      'Only Agents that the user owns. AGENTS.md cannot be deleted: write an empty one instead.',
      "Give the Agent's current revision and the file's hash. Removing a file that is already gone succeeds.",
    ],
    examples: ['ruruvevev call resources.remove --input-file removal.json'],
  },
} as const satisfies Family;
