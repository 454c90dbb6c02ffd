import { SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import type { OperationGroup, OperationId } from '../../contracts/catalogue.js';
import { isDatabaseConnector } from '../../contracts/connections/database.js';
import { mailAgentOperations, mailConnector } from '../../contracts/connections/mail.js';
import type { Envelope, ErrorCode } from '../../contracts/failure.js';
import { MAX_JSON_BYTES } from '../../contracts/limits.js';
import type { Barred } from '../../contracts/operation.js';
import { fitsBorder } from '../../contracts/request.js';
import { passReviewedChange, readConnector, readDatabase, readMail } from './account-requests.js';
import type { Asking } from './asking.js';
import { refusalOfChange } from './changing.js';
import { namesForeignPlace } from './named-files.js';
import { quotesClause } from './quotation.js';
import { refusalByUser } from './wishes.js';

interface Rung {
  /** Without it, the rung looks at every operation but those of `except`. */
  readonly on?: readonly (OperationId | OperationGroup)[];
  readonly except?: readonly OperationId[];
  /** Without it, the rung applies to all of them. */
  readonly when?: (asking: Asking) => boolean | Promise<boolean>;
  /**
   * The agent that creates agents acts with the user's authority and passes by the other rungs. These hold for it as well:
   * what only the user can do in person, and what would end its own run.
   */
  readonly everyone?: true;
}

interface Refusing extends Rung {
  /** What the agent is told beside the text of the code. */
  readonly refuse: string;
  /** AGENT_PROTECTED without it. */
  readonly code?: ErrorCode;
  readonly fields?: readonly string[] | ((asking: Asking) => readonly string[]);
}

interface Answering extends Rung {
  /** Without an answer, the request goes on. */
  readonly answer: (asking: Asking) => undefined | Promise<Envelope>;
}

/** What the contract of the operation says of agents. `administers` when the other rungs hold for everyone alone. */
type ByContract = (asking: Asking, administers: boolean) => Refusing | undefined | Promise<Refusing | undefined>;

const everyone = true;

const barred =
  (after?: Barred['after']): ByContract =>
  ({ barred }) =>
    barred && barred.after === after ? { ...barred } : undefined;

const ofOthers: ByContract = async (asking, administers) => {
  const refuse = administers ? undefined : await refusalOfChange(asking);
  return refuse === undefined ? undefined : { refuse };
};

/** Stands last: nobody is asked for what is refused in any case. */
const byUser: ByContract = async (asking, administers) => {
  const refuse = await refusalByUser(asking, administers);
  return refuse === undefined ? undefined : { refuse, everyone };
};

/** What has no contract goes on: nobody answers it, so the application itself says that it does not offer it. */
const fromAccounts =
  (answer: typeof readMail): Answering['answer'] =>
  (asking) =>
    asking.contract && answer(asking, asking.services.accounts);

/**
 * What a running agent may ask of the application: the first rung that applies decides. An agent may have been misled by
 * what it reads, so each refusal tells where the user can do the thing instead.
 */
export const ladder: readonly (Refusing | Answering | ByContract)[] = [
  {
    on: ['connections.session', 'connections.check'],
    everyone,
    when: ({ connector }) => connector === mailConnector.id,
    refuse: 'Test mail sign-in from Connections or the user CLI.',
  },
  {
    on: [
      ...mailAgentOperations,
      'database',
      'connections',
      'agents.handoff',
      'agents.handoff.continue',
      'agents.route',
    ],
    when: ({ context }) => !!context.coding,
    refuse:
      'Managed account data and handoffs are unavailable in trusted Pi coding mode. Use a separate managed Agent.',
  },
  barred(),
  {
    on: ['settings.update'],
    everyone,
    when: async (asking) => asking.sets('desktop') && !(await asking.isRunOf(ASSISTANT_ID)),
    refuse: 'Change desktop preferences through Ask, Configuration, or the user CLI.',
  },
  {
    on: ['agents.memory.read', 'agents.memory.save', 'agents.memory.forget'],
    everyone,
    when: ({ input, run }) => input.agentId !== run.target.id,
    refuse: 'Each Agent can only access its own memory.',
  },
  {
    on: ['agents.memory.save', 'agents.memory.forget'],
    everyone,
    when: ({ input: { sourceQuote: quote }, context, run }) =>
      !context.memoryWritesAllowed ||
      typeof quote !== 'string' ||
      ![run.prompt, ...run.addedWords].some((message) => quotesClause(message, quote)),
    refuse:
      'Memory updates require an explicit request in the current user message. Quote that request exactly, from one punctuation mark to the next. Scheduled and delegated runs only read memory.',
  },
  {
    on: ['agents.create', 'agents.update'],
    when: (asking) => asking.sets('resourceSelection'),
    refuse:
      'Global resource installation and Agent selection belong to the user in Resources and Agent Settings. Recommend changes without granting access.',
  },
  {
    on: ['agents.create', 'agents.update'],
    when: (asking) => asking.sets('coding', 'codemode', 'ontologyAccess'),
    refuse:
      'Use Create agent to configure Pi coding, codemode, or ontologyAccess for the requested purpose, or change it in Agent settings or CLI.',
  },
  {
    on: ['ontology'],
    when: ({ context }) => context.ontologyAccess === 'none',
    refuse:
      'Ontology access is disabled for this Agent (ontologyAccess: none). Enable ontologyAccess: read or read-write to query the workspace ontology.',
    fields: ['ontologyAccess'],
  },
  {
    on: ['ontology'],
    when: ({ context, writesOntology }) => writesOntology && context.ontologyAccess !== 'read-write',
    refuse:
      'This Agent has read-only ontology access (ontologyAccess: read). Enable ontologyAccess: read-write to upsert entities/relations, record observations, or register custom schema types.',
    fields: ['ontologyAccess'],
  },
  {
    on: ['vopra.cli.run', 'syslog.collect', 'devices.snapshots.collect'],
    when: (asking) => asking.lacksConnector('vopra'),
    refuse: "Enable the VOPRA connector in this Agent's settings before using it. This does not grant account access.",
    fields: ['enabledConnectors'],
  },
  {
    on: ['vopra.cli.run'],
    when: namesForeignPlace,
    refuse:
      'This Agent was not given that file. The user names it in a message to the Agent, or selects it among its inputs in Agent Settings.',
  },
  {
    on: [
      'connections.connect',
      'connections.check',
      'connections.login',
      'connections.disconnect',
      'connections.read',
      'connections.result',
    ],
    when: async (asking) => {
      const { operation, input, connector } = asking;
      const needed = typeof input.connectorId === 'string' ? input.connectorId : connector;
      if (needed === undefined || !asking.lacksConnector(needed)) return false;
      return !(operation === 'connections.connect' && (await asking.isRunOf(ASSISTANT_ID)));
    },
    refuse:
      'This connector is disabled for the executing Agent. Update its enabledConnectors and start a new execution before using it.',
    fields: ['enabledConnectors'],
  },
  {
    on: ['connections.configure'],
    everyone,
    when: (asking) => !asking.setsOnly('id', 'expectedRevision', 'label', 'enabled'),
    refuse:
      'An Agent at most renames an account and pauses it. Its server and its sign-in are set up by the user in Connections, who types the password there.',
  },
  {
    on: ['connections.creation.update'],
    when: async (asking) => asking.sets('custom') && !(await asking.speaksForUser()),
    refuse: 'The user has chosen this program or address, and names another one in Connections.',
  },
  {
    on: ['connectors.save'],
    when: async (asking) => asking.savesUsedConnector && !(await asking.speaksForUser()),
    refuse:
      'This connector has accounts, which every change of it takes out of use. The user changes it in Resources, or asks the primary assistant for it.',
  },
  {
    on: ['connections.changes.prepare', 'connections.changes.inspect', 'connections.changes.list'],
    answer: fromAccounts(passReviewedChange),
  },
  {
    on: ['connections.session', 'connections.check'],
    everyone,
    when: ({ connector }) => connector !== undefined && isDatabaseConnector(connector),
    refuse: 'Test database sign-in from Connections or the user CLI.',
  },
  { on: ['mail'], answer: fromAccounts(readMail) },
  { on: ['database'], answer: fromAccounts(readDatabase) },
  { on: ['connections.read', 'connections.result'], answer: fromAccounts(readConnector) },
  {
    on: [
      'agents.improvements.apply',
      'agents.improvements.rollback',
      'agents.improvements.restore',
      'agents.improvements.evolve',
    ],
    when: ({ context }) => !(context.ownership === 'system' && context.improvementManagement),
    refuse: 'Apply, evolve, or restore Agent versions directly from the application UI or CLI.',
  },
  {
    on: ['agents.improvements.apply', 'agents.improvements.rollback', 'agents.improvements.restore'],
    when: ({ input: { reason } }) => typeof reason !== 'string' || reason.trim() === '',
    code: 'INVALID_REQUEST',
    refuse: 'Explain why this change or rollback is necessary; the reason is retained in the Git commit.',
    fields: ['reason'],
  },
  {
    everyone,
    when: ({ contract, input, operation }) =>
      !!contract?.replacesAgent &&
      SYSTEM_AGENT_IDS.some((id) => id === input.agentId) &&
      (operation !== 'agents.improvements.evolve' || !!input.autoApply),
    refuse:
      'The user alone rewrites the assistants that come with the application, under Improve. Suggest the change with agents.improvements.prepare.',
  },
  {
    on: ['agents.create', 'agents.update'],
    when: (asking) => asking.sets('connections'),
    refuse: 'Use connections.connect for app-wide access. Create the Agent without a per-Agent connections assignment.',
    fields: ['connections'],
  },
  {
    on: ['agents.create', 'agents.update', 'agents.validate'], // which tells what files there are
    when: (asking) => asking.sets('inputs', 'bash'),
    refuse:
      'Only the user can configure readable input paths or Bash, through the UI or CLI, or by asking Create agent for them.',
    fields: (asking) => ['inputs', 'bash'].filter((field) => asking.sets(field)),
  },
  {
    when: ({ request }) => !fitsBorder(request),
    code: 'INVALID_REQUEST',
    refuse: `Request exceeds ${MAX_JSON_BYTES} bytes.`,
  },
  {
    on: ['schedules.delete', 'schedules.control'],
    everyone,
    when: async ({ operation, input, run, services }) =>
      (operation === 'schedules.delete' || input.action === 'cancel' || input.action === 'stop') &&
      (await services.schedules.hasRun(String(input.scheduleId), run.id)),
    code: 'INVALID_REQUEST',
    refuse: 'Cancel or delete this running schedule from the UI or another Agent.',
  },
  {
    on: ['evaluations.start'],
    everyone,
    when: ({ context, run }) => !context.actsForUser || run.intent !== 'conversation',
    refuse: 'Tests ask the provider and cost money, so an Agent starts them only while its user talks to it.',
  },
  {
    on: ['agents.create'],
    when: ({ context }) => !context.actsForUser,
    refuse:
      'What Agents plan for each other goes on by itself, so it makes no new ones. Report which Agent is needed, and what for.',
  },
  ofOthers,
  {
    on: ['agents.handoff', 'agents.route'],
    when: ({ context }) => !context.actsForUser,
    refuse: 'Only a request that the user has made is handed over. Report what another Agent would have to do.',
  },
  barred('size'),
  { everyone, answer: (asking) => void asking.consultPolicy() },
  {
    except: ['connections.check'],
    when: ({ context: { connectionConsent: consent }, isMutation, writesOntology }) =>
      (isMutation || writesOntology) && !!consent && consent.scope !== 'application',
    refuse:
      'This run can read connected data and publish attributed outputs. Make application configuration changes outside this private-data execution.',
  },
  {
    except: ['agents.handoff', 'agents.handoff.continue', 'agents.route'],
    when: ({ run }) => run.handoff !== undefined,
    code: 'AGENT_CONFLICT',
    refuse: 'Handoff is requested. End this response so the specialist can continue; do not perform its workflow.',
  },
  {
    on: ['agents.create'],
    when: ({ run }) => run.target.id === ASSISTANT_ID,
    code: 'AGENT_CONFLICT',
    refuse: 'Use agents.specialists and agents.handoff to Create agent. Do not create the same Agent in Ask vopras.',
  },
  {
    on: ['execution.cancel', 'agents.delete', 'agents.newSession'],
    everyone,
    when: ({ operation, input, run }) =>
      operation === 'execution.cancel' ? String(input.executionId).trim() === run.id : input.agentId === run.target.id,
    code: 'EXECUTION_BUSY',
    refuse: 'This operation must be requested outside the Agent execution it would stop.',
  },
  barred('everything'),
  byUser,
];
