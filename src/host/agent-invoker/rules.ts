import { SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import type { OperationGroup, OperationId } from '../../contracts/catalogue.js';
import { isDatabaseConnector } from '../../contracts/connections/database.js';
import { mailAgentOperations, mailConnector } from '../../contracts/connections/mail.js';
import type { Envelope, ErrorCode } from '../../contracts/failure.js';
import { MAX_JSON_BYTES } from '../../contracts/limits.js';
import { type Barred, Refusal } from '../../contracts/operation.js';
import { fitsBorder } from '../../contracts/request.js';
import { passReviewedChange, readConnector, readDatabase, readMail } from './account-requests.js';
import { type Asking, isCreator } from './asking.js';
import { refusalOfChange } from './changing.js';
import { namesForeignPlace } from './named-files.js';
import { carryOut } from './passing.js';
import { quotesClause } from './quotation.js';
import * as wishes from './wishes.js';

interface Refusing {
  /** What the agent is told beside the text of the code. */
  readonly refuse: string;
  /** AGENT_PROTECTED without it. */
  readonly code?: ErrorCode;
  readonly fields?: readonly string[] | ((asking: Asking) => readonly string[]);
}

interface Answering {
  /** Throws a refusal, or answers. Without an answer, the request goes on. */
  readonly answer: (asking: Asking) => undefined | Promise<Envelope | undefined>;
}

type Rule = (Refusing | Answering) & {
  /** Without it, the rule looks at every operation but those of `except`. */
  readonly on?: readonly (OperationId | OperationGroup)[];
  readonly except?: readonly OperationId[];
  /** Without it, the rule applies to all of them. */
  readonly when?: (asking: Asking) => boolean | Promise<boolean>;
};

/** What only the user can do in person, and what would end the agent's own run. */
const forAll = (rule: Rule) => ({ ...rule, agents: 'all' }) as const;
/** "Create agent" passes by these, but for account data: it acts with the authority of its user, who has begun its run. */
const forOrdinary = (rule: Rule) => ({ ...rule, agents: 'ordinary' }) as const;
/** For "Create agent" alone. */
const forCreator = (rule: Rule) => ({ ...rule, agents: 'creator' }) as const;

/** Gives the whole text: it can name long things, and what is cut off nobody can ask the user about. */
function refuse(text: string | undefined): undefined {
  if (text !== undefined) throw new Refusal('AGENT_PROTECTED', text, [], { message: text });
}

/** What the contract of the operation says of agents. */
const barred =
  (place?: Barred['after']): Answering['answer'] =>
  async (asking) => {
    const { barred } = asking;
    if (!barred || barred.after !== place || (!barred.everyone && (await isCreator(asking)))) return undefined;
    throw new Refusal(barred.code ?? 'AGENT_PROTECTED', barred.refuse);
  };

/** What only the user can allow. Such rules stand last, so that nobody is asked for what is refused in any case. */
const withConsent =
  (judge: wishes.Judge): Answering['answer'] =>
  async (asking) => {
    refuse(await wishes.refusalByUser(asking, judge));
    return carryOut(asking);
  };

/** What has no contract goes on: nobody answers it, so the application itself says that it does not offer it. */
const fromAccounts =
  (answer: typeof readMail): Answering['answer'] =>
  (asking) =>
    asking.contract && answer(asking, asking.services.accounts);

/**
 * What a running agent may ask of the application: the first rule that applies decides. An agent may have been misled by
 * what it reads, so each refusal tells where the user can do the thing instead.
 */
export const rules = [
  forAll({
    on: ['connections.session', 'connections.check'],
    when: ({ connector }) => connector === mailConnector.id,
    refuse: 'Test mail sign-in from Connections or the user CLI.',
  }),
  forOrdinary({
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
  }),
  forAll({ answer: barred() }),
  forAll({
    on: ['settings.update'],
    when: async (asking) => asking.sets('desktop') && !(await asking.isRunOf(ASSISTANT_ID)),
    refuse: 'Change desktop preferences through Ask, Configuration, or the user CLI.',
  }),
  forAll({
    on: ['agents.memory.read', 'agents.memory.save', 'agents.memory.forget'],
    when: ({ input, run }) => input.agentId !== run.target.id,
    refuse: 'Each Agent can only access its own memory.',
  }),
  forAll({
    on: ['agents.memory.save', 'agents.memory.forget'],
    when: ({ input: { sourceQuote: quote }, context, run }) =>
      !context.memoryWritesAllowed ||
      typeof quote !== 'string' ||
      ![run.prompt, ...run.addedWords].some((message) => quotesClause(message, quote)),
    refuse:
      'Memory updates require an explicit request in the current user message. Quote that request exactly, from one punctuation mark to the next. Scheduled and delegated runs only read memory.',
  }),
  forOrdinary({
    on: ['agents.create', 'agents.update'],
    when: (asking) => asking.sets('resourceSelection'),
    refuse:
      'Global resource installation and Agent selection belong to the user in Resources and Agent Settings. Recommend changes without granting access.',
  }),
  forOrdinary({
    on: ['agents.create', 'agents.update'],
    when: (asking) => asking.sets('coding', 'codemode', 'ontologyAccess'),
    refuse:
      'Use Create agent to configure Pi coding, codemode, or ontologyAccess for the requested purpose, or change it in Agent settings or CLI.',
  }),
  forOrdinary({
    on: ['ontology'],
    when: ({ context }) => context.ontologyAccess === 'none',
    refuse:
      'Ontology access is disabled for this Agent (ontologyAccess: none). Enable ontologyAccess: read or read-write to query the workspace ontology.',
    fields: ['ontologyAccess'],
  }),
  forOrdinary({
    on: ['ontology'],
    when: ({ context, writesOntology }) => writesOntology && context.ontologyAccess !== 'read-write',
    refuse:
      'This Agent has read-only ontology access (ontologyAccess: read). Enable ontologyAccess: read-write to upsert entities/relations, record observations, or register custom schema types.',
    fields: ['ontologyAccess'],
  }),
  forOrdinary({
    on: ['vopra.cli.run', 'syslog.collect', 'devices.snapshots.collect'],
    when: (asking) => asking.lacksConnector('vopra'),
    refuse: "Enable the VOPRA connector in this Agent's settings before using it. This does not grant account access.",
    fields: ['enabledConnectors'],
  }),
  forOrdinary({
    on: ['vopra.cli.run'],
    when: namesForeignPlace,
    refuse:
      'This Agent was not given that file. The user names it in a message to the Agent, or selects it among its inputs in Agent Settings.',
  }),
  forOrdinary({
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
  }),
  forAll({
    on: ['connections.configure'],
    when: (asking) => !asking.setsOnly('id', 'expectedRevision', 'label', 'enabled'),
    refuse:
      'An Agent at most renames an account and pauses it. Its server and its sign-in are set up by the user in Connections, who types the password there.',
  }),
  forOrdinary({
    on: ['connections.creation.update'],
    when: async (asking) => asking.sets('custom') && !(await asking.speaksForUser()),
    refuse: 'The user has chosen this program or address, and names another one in Connections.',
  }),
  forOrdinary({
    on: ['connectors.save'],
    when: async (asking) => asking.savesUsedConnector && !(await asking.speaksForUser()),
    refuse:
      'This connector has accounts, which every change of it takes out of use. The user changes it in Resources, or asks the primary assistant for it.',
  }),
  forOrdinary({
    on: ['connections.changes.prepare', 'connections.changes.inspect', 'connections.changes.list'],
    answer: fromAccounts(passReviewedChange),
  }),
  forAll({
    on: ['connections.session', 'connections.check'],
    when: ({ connector }) => connector !== undefined && isDatabaseConnector(connector),
    refuse: 'Test database sign-in from Connections or the user CLI.',
  }),
  forOrdinary({ on: ['mail'], answer: fromAccounts(readMail) }),
  forOrdinary({ on: ['database'], answer: fromAccounts(readDatabase) }),
  forOrdinary({ on: ['connections.read', 'connections.result'], answer: fromAccounts(readConnector) }),
  forOrdinary({
    on: [
      'agents.improvements.apply',
      'agents.improvements.rollback',
      'agents.improvements.restore',
      'agents.improvements.evolve',
    ],
    when: ({ context }) => !(context.ownership === 'system' && context.improvementManagement),
    refuse: 'Apply, evolve, or restore Agent versions directly from the application UI or CLI.',
  }),
  forOrdinary({
    on: ['agents.improvements.apply', 'agents.improvements.rollback', 'agents.improvements.restore'],
    when: ({ input: { reason } }) => typeof reason !== 'string' || reason.trim() === '',
    code: 'INVALID_REQUEST',
    refuse: 'Explain why this change or rollback is necessary; the reason is retained in the Git commit.',
    fields: ['reason'],
  }),
  forAll({
    when: ({ contract, input, operation }) =>
      !!contract?.replacesAgent &&
      SYSTEM_AGENT_IDS.some((id) => id === input.agentId) &&
      (operation !== 'agents.improvements.evolve' || !!input.autoApply),
    refuse:
      'The user alone rewrites the assistants that come with the application, under Improve. Suggest the change with agents.improvements.prepare.',
  }),
  forOrdinary({
    on: ['agents.create', 'agents.update'],
    when: (asking) => asking.sets('connections'),
    refuse: 'Use connections.connect for app-wide access. Create the Agent without a per-Agent connections assignment.',
    fields: ['connections'],
  }),
  forOrdinary({
    on: ['agents.create', 'agents.update', 'agents.validate'], // which tells what files there are
    when: (asking) => asking.sets('inputs', 'bash'),
    refuse:
      'Only the user can configure readable input paths or Bash, through the UI or CLI, or by asking Create agent for them.',
    fields: (asking) => ['inputs', 'bash'].filter((field) => asking.sets(field)),
  }),
  forOrdinary({
    when: ({ request }) => !fitsBorder(request),
    code: 'INVALID_REQUEST',
    refuse: `Request exceeds ${MAX_JSON_BYTES} bytes.`,
  }),
  forAll({
    on: ['schedules.delete', 'schedules.control'],
    when: async ({ operation, input, run, services }) =>
      (operation === 'schedules.delete' || input.action === 'cancel' || input.action === 'stop') &&
      (await services.schedules.hasRun(String(input.scheduleId), run.id)),
    code: 'INVALID_REQUEST',
    refuse: 'Cancel or delete this running schedule from the UI or another Agent.',
  }),
  forAll({
    on: ['evaluations.start'],
    when: ({ context, run }) => !context.actsForUser || run.intent !== 'conversation',
    refuse: 'Tests ask the provider and cost money, so an Agent starts them only while its user talks to it.',
  }),
  forOrdinary({
    on: ['agents.create'],
    when: ({ context }) => !context.actsForUser,
    refuse:
      'What Agents plan for each other goes on by itself, so it makes no new ones. Report which Agent is needed, and what for.',
  }),
  forOrdinary({ answer: async (asking) => refuse(await refusalOfChange(asking)) }),
  forOrdinary({
    on: ['agents.handoff', 'agents.route'],
    when: ({ context }) => !context.actsForUser,
    refuse: 'Only a request that the user has made is handed over. Report what another Agent would have to do.',
  }),
  forAll({ answer: barred('size') }),
  forAll({ answer: (asking) => void asking.consultPolicy() }),
  forOrdinary({
    except: ['connections.check'],
    when: ({ context: { connectionConsent: consent }, isMutation, writesOntology }) =>
      (isMutation || writesOntology) && !!consent && consent.scope !== 'application',
    refuse:
      'This run can read connected data and publish attributed outputs. Make application configuration changes outside this private-data execution.',
  }),
  forOrdinary({
    except: ['agents.handoff', 'agents.handoff.continue', 'agents.route'],
    when: ({ run }) => run.handoff !== undefined,
    code: 'AGENT_CONFLICT',
    refuse: 'Handoff is requested. End this response so the specialist can continue; do not perform its workflow.',
  }),
  forOrdinary({
    on: ['agents.create'],
    when: ({ run }) => run.target.id === ASSISTANT_ID,
    code: 'AGENT_CONFLICT',
    refuse: 'Use agents.specialists and agents.handoff to Create agent. Do not create the same Agent in Ask vopras.',
  }),
  forAll({
    on: ['execution.cancel', 'agents.delete', 'agents.newSession'],
    when: ({ operation, input, run }) =>
      operation === 'execution.cancel' ? String(input.executionId).trim() === run.id : input.agentId === run.target.id,
    code: 'EXECUTION_BUSY',
    refuse: 'This operation must be requested outside the Agent execution it would stop.',
  }),
  forAll({ answer: barred('everything') }),
  forAll({ on: ['agents.handoff'], answer: withConsent(wishes.handedRequest) }),
  forAll({ on: ['settings.update'], answer: withConsent(wishes.movedFolders) }),
  forAll({ on: ['syslog.analyze'], answer: withConsent(wishes.readLog) }),
  forCreator({ on: ['agents.delete'], answer: withConsent(wishes.deletedAgent) }),
  forCreator({ on: ['agents.export'], answer: withConsent(wishes.exportedAgent) }),
  forCreator({ on: ['schedules.delete', 'schedules.update'], answer: withConsent(wishes.changedSchedule) }),
  forCreator({ on: ['skills.library.import'], answer: withConsent(wishes.readPage) }),
  forCreator({ on: ['skills.library.test'], answer: withConsent(wishes.triedSkill) }),
  forCreator({ answer: withConsent(wishes.newAbilities) }),
];
