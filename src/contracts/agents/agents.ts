import { z } from 'zod';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import {
  AgentCreateSchema,
  AgentDeleteSchema,
  AgentSelectSchema,
  AgentUpdateSchema,
  seenAgent,
} from './agent-changes.js';
import { AgentListSchema, AgentPageSchema, AgentSummarySchema, pageEnd } from './agent-list.js';
import { AgentStateInputSchema, AgentStateSchema } from './agent-state.js';
import { AgentVerificationSchema, AgentVerifySchema } from './agent-verification.js';
import { noIconReasons } from './icons.js';

export const AgentInspectSchema = AgentSelectSchema.extend({
  offset: z.int().min(0).default(0),
  expectedRevision: z.int().min(1).optional(),
});
export type AgentInspectSchema = z.output<typeof AgentInspectSchema>;

export const AgentTextPageSchema = z.strictObject({
  agentId: z.string(),
  revision: z.int(),
  content: z.string(),
  ...pageEnd,
});
export type AgentTextPageSchema = z.output<typeof AgentTextPageSchema>;

/** A field at fault by its dotted path, such as "inputs.0". */
export const FieldErrorSchema = z.strictObject({ field: z.string(), message: z.string() });
export type FieldErrorSchema = z.output<typeof FieldErrorSchema>;

export const AgentValidationSchema = z.strictObject({
  valid: z.boolean(),
  errors: z.array(FieldErrorSchema),
  recommendations: z.array(z.string()),
});
export type AgentValidationSchema = z.output<typeof AgentValidationSchema>;

export const IconRefreshSchema = z.strictObject({
  agentId: z.string(),
  revision: z.int(),
  icon: z.string().nullable(),
  refreshed: z.boolean(),
  reason: z.enum(noIconReasons).nullable(),
});
export type IconRefreshSchema = z.output<typeof IconRefreshSchema>;

export const agentErrors = [
  'AGENT_NOT_FOUND',
  'AGENT_PROTECTED',
  'AGENT_CONFLICT',
  'AGENT_INVALID',
  'AGENT_STORAGE_FAILED',
] as const;

const needs = ['workspace', 'selections'] as const;
const savedAgent = ({ id, name, revision }: AgentSummarySchema) =>
  ({ kind: 'agent-saved', agentId: id, name, revision }) as const;

export const agents = {
  'agents.state': {
    summary:
      'Inspect whether an Agent can run now, what stands in its way and what the user can repair. These are prerequisites: only a run shows whether its task succeeds.',
    mutation: false,
    agents: 'allowed',
    shows: 'agents',
    needs,
    input: AgentStateInputSchema,
    reply: AgentStateSchema,
    errors: [],
    examples: [`ruruvevev call agents.state '{"agentId":"dar-idovad"}'`],
  },
  'agents.refreshIcon': {
    summary:
      'Ask the Kivo chooser for a new avatar icon of a user Agent, from its name, purpose and default task. Presentation only: the revision stays as it is.',
    mutation: true,
    changes: 'agent',
    agents: 'allowed',
    shows: 'nothing',
    needs,
    input: z.strictObject(seenAgent),
    reply: IconRefreshSchema,
    errors: agentErrors,
    constraints: [
      'User Agents only; system Agents keep their avatars. Take expectedRevision from agents.inspect or agents.list. Later updates can use the same one, since an icon never changes it.',
      'refreshed false keeps the icon and gives the reason: kivo-not-configured when IBAHUNBT_MXG_JNT is not set or avatars are switched off, kivo-unavailable when the request failed, low-confidence when nothing fits. Report it plainly and do not retry in a loop.',
    ],
    examples: [`ruruvevev call agents.refreshIcon '{"agentId":"<id>","expectedRevision":1}'`],
  },
  'agents.verify': {
    summary:
      'Check a saved Agent against the inputs, connectors and output that its task requires, without running it. Every check that fails says what to repair; whether the task succeeds still needs an authorized trial.',
    mutation: false,
    agents: 'allowed',
    shows: 'agents',
    needs,
    effect: ({ agentId, configurationPassed, ready }: AgentVerificationSchema) => ({
      kind: 'agent-checked',
      agentId,
      configurationPassed,
      ready,
    }),
    input: AgentVerifySchema,
    reply: AgentVerificationSchema,
    errors: agentErrors,
    constraints: [
      "Take expected inputs and connectors from the user's task, not from the saved configuration, which may be wrong. Keep required input paths during a repair instead of clearing them to pass.",
      'The check is read-only and never starts work. configurationPassed covers structure and known prerequisites, not completeness; ready and canActivate are snapshots of prerequisites, not results of a trial.',
      "The checks of expectedConnectors look at what the saved Agent has enabled; connectionWarnings report unfinished sign-in or access. These warnings neither fail configurationPassed nor block runs: inspect the task's capabilities and guide the user through sign-in and approval with connections.connect.",
      'trial is always "not-verified". Run one only with authorization, inspect tool failures and the real output with its attribution, and report which checks of the task passed, failed or stay unverified.',
      'AGENTS.md must be readable and may be empty when no shared method is needed. Do not copy defaultTask or outputRules into the instructions to fill them.',
      'revision names the saved configuration that was checked; verify again after a change.',
    ],
    examples: [
      `ruruvevev call agents.verify '{"agentId":"<id>","expectedInputs":["/absolute/path/events.log"],"requiresOutput":true}'`,
    ],
  },
  'agents.list': {
    summary: 'List the Agents registered in the selected workspace, the protected system Agents included.',
    mutation: false,
    agents: 'allowed',
    shows: 'names',
    needs,
    labels: ['Finding Agents…', 'Agents listed', 'Could not list Agents'],
    input: AgentListSchema,
    reply: AgentPageSchema,
    errors: agentErrors,
    constraints: [
      'Lists the selected workspace only, archived Agents too. Follow nextOffset until complete is true.',
      'Display names can repeat: address an Agent by its stable id.',
    ],
    examples: ["ruruvevev call agents.list '{}'"],
  },
  'agents.inspect': {
    summary: 'Read the whole saved configuration of an Agent, without secrets, as bounded pages of JSON text.',
    mutation: false,
    agents: 'allowed',
    shows: 'texts',
    needs,
    labels: ['Reading Agent settings…', 'Agent settings read', 'Could not read Agent settings'],
    input: AgentInspectSchema,
    reply: AgentTextPageSchema,
    errors: agentErrors,
    constraints: [
      'Join the content of all pages to get the JSON. offset counts UTF-16 units and comes from nextOffset.',
      'Send expectedRevision with the later pages, so that a configuration that has changed in between is refused.',
      'Every saved configuration field is included; credentials never are.',
    ],
    examples: [`ruruvevev call agents.inspect '{"agentId":"dar-idovad"}'`],
  },
  'agents.validate': {
    summary: 'Validate a proposed Agent configuration without creating files or running work.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    needs: ['workspace'],
    input: z.strictObject({ configuration: z.unknown() }),
    reply: AgentValidationSchema,
    errors: agentErrors,
    constraints: [
      'Changes nothing. Fields and defaults are those of the agents.create input; absolute input paths must be accessible.',
      "Relative inputs resolve inside the Agent's directory, which does not exist yet: agents.verify and agents.state check them once the Agent is saved.",
      'A valid configuration proves neither readiness nor that a task succeeds.',
    ],
    examples: [`ruruvevev call agents.validate '{"configuration":{"name":"Report","new":true}}'`],
  },
  'agents.create': {
    summary:
      'Create a user-owned Agent with a working directory of its own. A repeated request with the same idempotency key gives the same Agent, also after a restart.',
    mutation: true,
    takes: 'agent',
    changes: 'shared',
    agents: 'allowed',
    shows: 'nothing',
    needs,
    repeat: 'receipted',
    tells: 'changed',
    labels: ['Creating an Agent…', 'Agent created', 'Could not create the Agent'],
    effect: savedAgent,
    input: AgentCreateSchema,
    reply: AgentSummarySchema,
    errors: agentErrors,
    constraints: [
      'The idempotencyKey of the request is required. Reuse it only for an exact retry.',
      'Identity and directory are no inputs. A new Agent gets the basic tools and codemode, and neither Bash nor global packages, library skills or accounts. A resourceSelection chooses from the catalog and is limited by what the user has consented to; enabledConnectors grants no consent.',
      'ontologyAccess is read unless you choose read-write or none. Put repeated work into defaultTask, shared methods into instructions and delivery rules into outputRules.',
      'Creation runs no work: inspect and verify the saved Agent.',
      'The intent is saved before a directory is made, and only the entry in the registry makes the Agent usable. A restart removes unfinished directories that carry their owner marker; one without it stops the recovery, and a directory of unknown origin is never deleted. Receipts outlast a lost reply; interrupted executions do not resume.',
    ],
    examples: [`ruruvevev call agents.create '{"name":"Report","new":true}' --idempotency-key create-report-1`],
  },
  'agents.update': {
    summary:
      'Update an Agent at its expected revision, connectors and inputs included. System Agents take the model profile, the resource and connector selection and user-assigned inputs; accounts are approved for the whole application.',
    mutation: true,
    changes: 'texts',
    agents: 'allowed',
    shows: 'names',
    needs,
    tells: 'changed',
    effect: savedAgent,
    input: AgentUpdateSchema,
    reply: AgentSummarySchema,
    errors: agentErrors,
    constraints: [
      'Take expectedRevision from agents.inspect or agents.list. After a conflict inspect the Agent before you retry. Saved settings apply from the next execution on.',
      'System Agents accept resourceSelection, tier, enabledConnectors, user-assigned inputs and their switches; name, purpose, task and the other definition fields stay protected.',
      'enabledConnectors replaces the list and applies to later executions and schedules; [] disables all. It never signs in or grants application approval.',
      'connections replaces the list of allowed accounts and capabilities, and only the user can assign it, in the window or the command line. Tool calls of Agents cannot grant access to accounts, and an assignment does not approve sending content to a model.',
      'tier null follows the application default; high, medium or low selects that saved profile. ontologyAccess sets the whole bundle. bundledSkills replaces the product skills, [] removes them, and custom skills stay.',
      'A changed name keeps id and directory.',
    ],
    examples: [`ruruvevev call agents.update '{"agentId":"<id>","expectedRevision":1,"patch":{"new":true}}'`],
  },
  'agents.delete': {
    summary: 'Delete a user-owned Agent, once confirmed, with its whole directory. System Agents are protected.',
    mutation: true,
    agents: { refuse: 'Manage Agent organization through the user UI or CLI.' },
    shows: 'nothing',
    needs,
    tells: 'deleted',
    patience: LONG_WAIT_MS,
    input: AgentDeleteSchema,
    reply: z.strictObject({ agentId: z.string(), deleted: z.boolean() }),
    errors: agentErrors,
    constraints: [
      'confirm true and the current revision are required. Running work of the Agent is stopped first.',
      'The directory goes with its sessions, work and execution evidence, and so do its schedules with their run records.',
      'Before that, output of this Agent alone and its scheduled reports move under removed/ in the current output root, by batch and former path; files to which a remaining Agent has contributed stay. When that fails, the Agent is kept for a retry.',
      'Source inputs, configured coding projects and older deleted/ backups remain.',
      'When an Agent asks for it, a file for agents.import goes to removed/ too: instructions, skills, scripts and settings, without conversations and memory.',
      'A restart finishes a deletion that was cut short, and repeating a finished one is safe.',
    ],
    examples: [`ruruvevev call agents.delete '{"agentId":"<id>","expectedRevision":1,"confirm":true}'`],
  },
} as const satisfies Family;
