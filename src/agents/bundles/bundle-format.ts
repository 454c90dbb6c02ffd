import { z } from 'zod';
import { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { AgentConfigurationSchema } from '../../contracts/agents/agent-configuration.js';
import { DigestSchema, UuidSchema } from '../../contracts/identifiers.js';
import { Refusal } from '../../contracts/operation.js';
import { text } from '../../contracts/text.js';

export const MAX_BUNDLE_BYTES = 128 * 2 ** 20;
export const MAX_BUNDLE_FILES = 20_000;
export const MAX_NOTES = 100_000;
export const MAX_MISSING = 300;
export const MAX_MISSING_CHARS = 1_000;

export const codingKinds = ['packages', 'skills', 'extensions'] as const;

/** One copied file. The first part of its path says what it is: "agent", "library", "plugins" or "coding". */
const BundleFile = z.strictObject({
  path: text(1, 1_000),
  data: z.string(),
  sha256: DigestSchema,
  executable: z.boolean(),
});
export type BundleFile = z.output<typeof BundleFile>;

const capabilities = z.array(z.string());

/** An account that the agent used. Bundles of the first two versions also brought its settings, which nobody reads. */
const BundleConnection = z.strictObject({
  id: UuidSchema,
  connectorId: z.string().regex(/^[A-Za-z0-9._-]{1,100}$/),
  label: text(1, 100),
  account: z.string().optional(),
  capabilities: capabilities.optional(),
  configuration: z.unknown().optional(),
  databaseConfiguration: z.looseObject({ username: z.string().optional() }).optional(),
  mailConfiguration: z.looseObject({ email: z.string().optional() }).optional(),
});
export type BundleConnection = z.output<typeof BundleConnection>;

const hasSettings = ({ configuration, databaseConfiguration, mailConfiguration }: BundleConnection): boolean =>
  [configuration, databaseConfiguration, mailConfiguration].some((settings) => settings !== undefined);

/** The file in which an agent travels. */
export const AgentBundle = z
  .strictObject({
    format: z.literal('vuduzuzo-agent'),
    version: z.union([z.literal(1), z.literal(2), z.literal(3)]),
    librarySkills: z
      .array(
        z.strictObject({
          id: UuidSchema,
          version: DigestSchema,
          root: z.string(),
          enabled: z.boolean(),
          source: z.string(),
        }),
      )
      .max(100)
      .optional(),
    connectionRequirements: AgentRecordSchema.shape.connectionRequirements,
    missingResources: z.array(text(0, MAX_MISSING_CHARS)).max(MAX_MISSING).optional(),
    config: AgentConfigurationSchema,
    icon: AgentRecordSchema.shape.icon.unwrap(),
    files: z.array(BundleFile).max(MAX_BUNDLE_FILES),
    plugins: z
      .array(z.strictObject({ root: z.string(), source: z.string(), enabled: z.boolean().optional() }))
      .max(100),
    codingAssets: z.array(z.strictObject({ kind: z.enum(codingKinds), source: z.string(), root: z.string() })).max(60),
    connections: z.array(BundleConnection).max(100),
    definitions: z.array(z.unknown()).max(100),
    notes: text(0, MAX_NOTES),
    sourcePlatform: text(0, 100),
  })
  .refine(
    ({ version, connections, definitions }) =>
      version < 3 || (definitions.length === 0 && !connections.some(hasSettings)),
    'No settings of connections travel with an Agent.',
  );
export type AgentBundle = z.output<typeof AgentBundle>;

export const invalid = (detail: string, path?: string): Refusal =>
  new Refusal('AGENT_INVALID', detail, path === undefined ? [] : [path]);

/** Gives the path back unless, on any system, it leads elsewhere than into the folder that it is joined to. */
export function safePath(path: string): string {
  const isSafe =
    path.length <= 1_000 &&
    !/[\\:\0]/.test(path) &&
    path.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..');
  if (!isSafe) throw invalid('Unsafe bundle path', path);
  return path;
}

/** Whether the file is `root` or lies below it. */
export const isBelow = (root: string, path: string): boolean => path === root || path.startsWith(`${root}/`);

export const platformName = `${process.platform}/${process.arch}`;
