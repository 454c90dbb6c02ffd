import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { ResourceSelectionSchema } from '../../contracts/agents/resource-selection.js';
import {
  accountRules,
  administration,
  applicationApproval,
  capabilityHarness,
  connectorRules,
  destinationApproval,
  ontologyPast,
  ontologyRules,
  ownSettings,
  plugins,
  selectionRules,
} from './context-rules.js';
import { rulesFor } from './tool-rules.js';

const json = JSON.stringify;

/**
 * What the system prompt says of one agent and its execution: a line for each section that applies, in this order.
 * Values stand in it as JSON, so that a name or a path cannot pass for an instruction of its own.
 */
export function contextSections(tools: ReadonlySet<string>, context: AgentContext): string[] {
  const { id, resourceSelection, connections, connectionConsent, sharedOutputDirectory } = context;
  const rules = (sentences: readonly string[]) => rulesFor(tools, sentences);
  const managesApplication = tools.has('ruruvevev');
  const taskAccounts = context.selectedConnectionIds ?? connections?.map(({ connectionId }) => connectionId);
  const sections: (readonly string[] | false | null | undefined)[] = [
    managesApplication &&
      id === 'create-agent' &&
      context.ownership === 'system' &&
      context.actsForUser &&
      administration,
    managesApplication && context.capabilityHarness && capabilityHarness,
    has(context.sharedPiPackages) && plugins,
    has(context.resourceWarnings) && resourceNotices(context.resourceWarnings),
    has(context.connectionWarnings) && [
      `Connection setup notices: ${json(context.connectionWarnings)}.`,
      'Name the unavailable resources to the user, continue independent work, and report what was left incomplete.',
      'Never claim fresh results from an unavailable resource, and never silently substitute an account.',
      'Guide the user to sign in only when the current task needs the service.',
      'These notices do not keep you from starting.',
    ],
    resourceSelection && [
      `User-selected global resources for this Agent: ${json(available(resourceSelection, tools))}${
        tools.has('bash') ? ' (Confined bash tool is also enabled for this Agent)' : ''
      }.`,
      ...rules(selectionRules),
    ],
    context.enabledConnectors && [
      `This Agent's enabled connector IDs: ${json(context.enabledConnectors)}.`,
      ...rules(connectorRules),
    ],
    [
      `Current Agent ID: ${json(id)}.`,
      'Use this ID for your own application state; do not ask the user to supply it.',
      `Your default output folder is ${json(`agents/${id}`)} relative to shared output.`,
      ...(sharedOutputDirectory
        ? [
            `All output folders under ${json(sharedOutputDirectory)} (including other Agents' outputs under "agents/<agentId>/...") are allowed read-only by default via output.* operations and file tools.`,
          ]
        : []),
    ],
    rules(ownSettings[context.ownership]),
    has(connections) && [
      `Application-approved accounts: ${json(connections)}.`,
      `Task-selected account IDs: ${json(taskAccounts)}.`,
      ...rules(accountRules),
    ],
    connectionConsent && rules(connectionConsent.scope === 'application' ? applicationApproval : destinationApproval),
    context.resourceDirectory !== undefined && [
      `Active versioned skill/script resources are rooted at ${json(context.resourceDirectory)}.`,
      'Resolve resource script paths there; working data remains in the Agent directory.',
    ],
    has(context.skillCredentialSummary) && [
      '[Active Skill Credentials]:',
      ...context.skillCredentialSummary,
      ...rules(['Reference these environment variables directly in bash commands without echoing raw secret values.']),
    ],
    has(context.inputWarnings) && [
      `Unavailable input notices (already shown to the user): ${json(context.inputWarnings)}.`,
      'These paths were excluded from this execution.',
      'Continue independent work and explain any task limitations; never claim to have read unavailable inputs.',
    ],
    has(context.inputs) && selectedInputs(context.inputs),
    has(context.uploadedFiles) && [
      `Uploaded user files in work/uploads: ${json(context.uploadedFiles)}.`,
      "Do not assume how to use uploaded files; only read or process them according to the user's instructions.",
    ],
    rules([
      ontologyRules[context.ontologyAccess] ?? ontologyRules.read,
      ...(context.ontologyAccess === 'none' ? [] : [ontologyPast]),
    ]),
    context.outputRules !== '' && [`Output expectations: ${context.outputRules}`],
  ];
  return sections.flatMap((section) => (section && section.length > 0 ? [section.join(' ')] : []));
}

export const resourceNotices = (warnings: readonly string[]): string[] => [
  `Resource availability notices: ${json(warnings)}.`,
  'Continue with what is available.',
  'Explain problems with sign-ins or missing resources, and say exactly which requested steps were not run or not verified.',
  'Never invent results, silently switch accounts, reinstall resources or grant yourself tools.',
  'Do not ask for setup while independent work can be completed.',
];

export const selectedInputs = (paths: readonly string[]): string[] => [
  `Selected read-only input paths: ${json(paths)}.`,
  'Resolve these exact paths when reading the selected inputs; their contents are not preloaded.',
];

/** A selection can name tools that this version does not have. */
const available = (selection: ResourceSelectionSchema, tools: ReadonlySet<string>): ResourceSelectionSchema => ({
  ...selection,
  tools: selection.tools.filter((name) => tools.has(name)),
});

const has = <Item>(list: readonly Item[] | undefined): list is readonly Item[] => list !== undefined && list.length > 0;
