import type { ConnectedAccounts } from '../../connections/service.js';
import { hasConnectionCapability } from '../../contracts/connections/connection-bindings.js';
import { type MailOperation, mailCapability, mailConnector } from '../../contracts/connections/mail.js';
import type { Envelope } from '../../contracts/failure.js';
import { Refusal } from '../../contracts/operation.js';
import type { Asking } from './asking.js';
import { invoke } from './passing.js';

const NOT_OPEN =
  'This account is not available to this Agent. The user enables its service in Agent settings and selects the account for the task.';

/** Answers a request for data of a connected account. The user's approval is asked anew, before and after the work. */
type AccountRequest = (asking: Asking, accounts: ConnectedAccounts) => Promise<Envelope>;

export const readMail: AccountRequest = (asking, accounts) =>
  readAccount(asking, accounts, {
    connector: mailConnector.id,
    capability: mailCapability(asking.operation as MailOperation),
    failed: 'Mail access unavailable. Check selected account and permissions.',
  });

export const readDatabase: AccountRequest = (asking, accounts) =>
  readAccount(asking, accounts, {
    connector: asking.connector,
    capability: 'database.read',
    tellsByFailing: true,
    failed: 'Database access unavailable. Check selected connection and application permission.',
  });

interface AccountRead {
  readonly connector: string | undefined;
  readonly capability: string;
  /** A statement can fail in one way or another as the data wills. */
  readonly tellsByFailing?: true;
  /** What the agent is told when the service has no words for it. */
  readonly failed: string;
}

async function readAccount(
  asking: Asking,
  accounts: ConnectedAccounts,
  { connector, capability, tellsByFailing, failed }: AccountRead,
): Promise<Envelope> {
  const { id } = asking.checkedInput();
  const { enabledConnectors = [] } = asking.context;
  if (!connector || !enabledConnectors.includes(connector) || !asking.isSelected(id)) {
    throw new Refusal('AGENT_PROTECTED', NOT_OPEN);
  }
  asking.consultPolicy();
  if (asking.run.handoff) throw new Refusal('AGENT_CONFLICT');

  const sources = async () => [{ connectionId: String(id), capabilities: [capability] }];
  let answer: Envelope | undefined;
  const seen = (envelope: Envelope) => {
    if (!envelope.ok) throw new Refusal(envelope.error.code);
    return envelope;
  };
  const read = async () => {
    answer = await invoke(asking, asking.request);
    return tellsByFailing ? answer : seen(answer); // where nothing was seen, nothing has to be noted
  };
  try {
    return seen(await accounts.guard(asking.run.agentContext, sources, read, { freshAccess: true }));
  } catch (error) {
    if (!(error instanceof Refusal)) console.error(`The approval for ${asking.operation} could not be judged:`, error);
    accounts.release(asking.run.id);
    if (answer?.ok === false && answer.error.code === 'CONNECTION_READ_FAILED') return answer;
    throw new Refusal('CONNECTION_READ_FAILED', failed);
  }
}

export const readConnector: AccountRequest = async (asking, { connectors }) => {
  const { run, operation, signal } = asking;
  asking.refuseLarge();
  asking.consultPolicy();
  if (run.handoff) {
    throw new Refusal('AGENT_CONFLICT', 'Handoff is requested. Finish this response before reading more data.');
  }
  const input = asking.checkedInput();
  if (!run.agentContext) throw new Refusal('AGENT_PROTECTED');
  if (!asking.isSelected(input.id)) {
    const detail =
      'This account is not selected for the task. Ask the user to choose an account for this service; do not substitute another account. App approval alone does not select an account.';
    throw new Refusal('AGENT_PROTECTED', detail, ['id']);
  }
  try {
    const page = operation === 'connections.read' ? 'read' : 'result';
    return { ok: true, data: await connectors[page](run.agentContext, run.id, input, signal) };
  } catch (error) {
    throw error instanceof Refusal ? error : new Refusal('CONNECTION_READ_FAILED');
  }
};

/** An agent prepares changes and looks at them; the user carries them out. */
export const passReviewedChange: AccountRequest = async (asking, accounts) => {
  const { run, operation, request, signal, services } = asking;
  const context = run.agentContext;
  const consent = context?.connectionConsent;
  const requireApproval = async () => {
    if (!context || !consent || !(await accounts.disclosure.authorize(context, consent.destination))) {
      throw new Refusal(
        'AGENT_PROTECTED',
        'The user has not approved this access. Ask for it with connections.connect.',
      );
    }
    return context;
  };

  const approved = await requireApproval();
  const input = asking.checkedInput('AGENT_PROTECTED');
  const isInspection = operation === 'connections.changes.inspect';
  const connectionId = isInspection ? accounts.connectionOfChange(String(input.id)) : input.connectionId;
  if (isInspection && connectionId === undefined) throw new Refusal('CONNECTION_NOT_FOUND');
  const id = String(connectionId);
  if (!asking.isSelected(id) || !hasConnectionCapability(approved.connections, id, 'connector.write')) {
    throw new Refusal('AGENT_PROTECTED', 'This task may not change anything at this account.');
  }
  asking.consultPolicy();
  const { envelope } = await services.invoke(request, signal);
  await requireApproval();
  if (envelope.ok) {
    await accounts.disclosure.retainSources(approved, [{ connectionId: id, capabilities: ['connector.write'] }]);
  }
  return envelope;
};
