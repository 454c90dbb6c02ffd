import { z } from 'zod';
import { ConnectionBindingsSchema } from '../connections/connection-bindings.js';
import { distinctIds } from '../identifiers.js';
import { ModelTierSchema } from '../models/provider.js';
import { text, trimmedText } from '../text.js';
import { BUNDLED_SKILL_IDS, ResourceSelectionSchema } from './resource-selection.js';

/** The basic file tools. */
export const BASIC_TOOLS = ['read', 'write', 'edit', 'grep', 'find', 'ls'] as const;

export const ONTOLOGY_ACCESS_LEVELS = ['none', 'read', 'read-write'] as const;
export const OntologyAccessSchema = z.enum(ONTOLOGY_ACCESS_LEVELS);
export type OntologyAccessSchema = z.output<typeof OntologyAccessSchema>;

export const EnabledConnectorsSchema = distinctIds(text(1, 100), 'Connector IDs must be unique.').max(20);
export type EnabledConnectorsSchema = z.output<typeof EnabledConnectorsSchema>;

const sources = z.array(trimmedText(1, 1_000)).max(20).default([]);

/** A trusted project in which the agent works with the runtime's own tools. */
export const PiCodingSchema = z.strictObject({
  // Takes the paths of every system: a record may be read on another one than it was written on.
  projectDirectory: trimmedText(1, 1_000).regex(/^(\/|[A-Za-z]:[/\\])/, 'Select an absolute project directory.'),
  packages: sources.describe(
    'Pi npm:, git: or local package sources. Installed by Pi when first used; remove a source to stop loading it.',
  ),
  skills: sources.describe('Additional skill files/directories; relative paths resolve in the coding project.'),
  extensions: sources.describe('Additional trusted Pi extension files; relative paths resolve in the coding project.'),
});
export type PiCodingSchema = z.output<typeof PiCodingSchema>;

/** The rule of each field, without defaults: a change must not fill in what it leaves out. */
export const configurationRules = {
  resourceSelection: ResourceSelectionSchema,
  name: trimmedText(1, 100),
  enabledConnectors: EnabledConnectorsSchema,
  connections: ConnectionBindingsSchema,
  purpose: text(0, 1_000),
  tier: ModelTierSchema.nullable(),
  new: z.boolean(),
  bash: z.boolean(),
  codemode: z
    .boolean()
    .describe(
      'Enable JavaScript orchestration of available tools, independent of Pi coding or Bash. New user Agents default to true; existing Agents are migrated once to true except dar-idovad. Explicit later choices are preserved. Omitted historical records retain legacy behavior until bootstrap.',
    ),
  coding: PiCodingSchema.nullable(),
  ontologyAccess: OntologyAccessSchema,
  defaultTask: text(0, 4_000),
  bundledSkills: z.array(z.enum(BUNDLED_SKILL_IDS)).max(2),
  inputs: z
    .array(
      text(1, 1_000).describe(
        "Exact file/directory path only, no labels or explanatory suffixes. Use an absolute path for an external input. Relative paths resolve inside this Agent's directory.",
      ),
    )
    .max(30),
  outputRules: text(0, 2_000),
};

/** What a user, or the agent that creates agents, may set. */
export const AgentConfigurationSchema = z.strictObject({
  resourceSelection: configurationRules.resourceSelection
    .optional()
    .describe(
      'User-selected global tools, Pi plugins, versioned skills and connection capabilities. Changes apply next execution; selection grants no account consent or Bash access.',
    ),
  name: configurationRules.name,
  enabledConnectors: configurationRules.enabledConnectors
    .default([])
    .describe(
      'Explicit connector IDs this Agent may use, discovered with connectors.list/inspect. Default [] enables none. This narrows runtime tools/account access; it does not sign in, choose an account or grant application approval. Changes apply to the next execution.',
    ),
  connections: configurationRules.connections
    .optional()
    .describe(
      'User-assigned external connection IDs and capability allowlists. Omitted means none. Captured per execution; does not authorize sending data to a model.',
    ),
  purpose: configurationRules.purpose.default(''),
  tier: configurationRules.tier
    .default(null)
    .describe(
      'Agent Model Profile; null follows the application default. Editable for both system and user Agents. Applies to the next execution.',
    ),
  new: configurationRules.new.default(false),
  bash: configurationRules.bash.default(false),
  codemode: configurationRules.codemode.optional(),
  coding: configurationRules.coding
    .optional()
    .describe(
      'Trusted Pi coding workspace with native tools, Bash, skills, codemode, MCP and extensions/packages. Null disables. Create/Improve agent can configure it for coding tasks; also configurable in settings or CLI.',
    ),
  ontologyAccess: configurationRules.ontologyAccess
    .default('read')
    .describe(
      "Workspace ontology access bundle. 'read' (default) enables cross-system alias resolution, graph traversal, search, schema inspection and pre-execution context routing. 'read-write' additionally enables curating entities, relations, observations and custom schemas. 'none' disables ontology tools and pre-injection.",
    ),
  defaultTask: configurationRules.defaultTask
    .default('')
    .describe(
      'Task executed by Run when no prompt is supplied. Put repeat-run actions here, not in shared instructions.',
    ),
  bundledSkills: configurationRules.bundledSkills
    .default([])
    .describe(
      'Explicitly assigned product skills. query-site-history reads saved network history; use-torvek retrieves live VOPRA data. Default [] for general work such as dashboards. Custom skills remain separate resources.',
    ),
  inputs: configurationRules.inputs
    .default([])
    .describe(
      'Selected read-only inputs. Task text does not grant access. Preserve every input required by the task; verify accessibility with agents.verify/state.',
    ),
  outputRules: configurationRules.outputRules
    .default('')
    .describe(
      'Run and schedule delivery requirements: file destination, format and overwrite/append behavior. Not injected into Chat or handoffs.',
    ),
});
export type AgentConfigurationSchema = z.output<typeof AgentConfigurationSchema>;

/** Whether the agent gets the tool that orchestrates other tools. Coding agents do unless told otherwise. */
export const isCodemodeEnabled = (agent?: Pick<AgentConfigurationSchema, 'codemode' | 'coding'> | null): boolean =>
  agent?.codemode ?? agent?.coding != null;
