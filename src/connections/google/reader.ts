import type { CapabilityEvidenceSchema } from '../../contracts/connections/connector.js';
import { type ConnectionReadSchema, readCapability } from '../../contracts/connections/reads.js';
import { eitherSignal } from '../../kernel/deadline.js';
import type { Accounts } from '../accounts/accounts.js';
import { ConnectionReadError, type ReadObstacle } from '../errors.js';
import { found } from '../evidence.js';
import type { OutsideReader, ReadValue } from '../outside-adapters.js';
import { type AccessTokens, needsLogin } from './access-tokens.js';
import { calendarAddress, driveAddress, gmailAddress } from './addresses.js';
import { listCalendars, listEvents } from './calendar.js';
import { describeFile, readFileText, searchFiles } from './drive.js';
import type { Found } from './found.js';
import { GoogleRequests } from './google-requests.js';
import { readMessage, readThread, searchMail } from './mail.js';

/** The least that each service can be asked for. */
const probes: Readonly<Record<string, () => URL>> = {
  'gmail.read': () => gmailAddress(['messages'], { maxResults: 1 }),
  'calendar.read': () => calendarAddress(['users', 'me', 'calendarList'], { maxResults: 1 }),
  'drive.read': () => driveAddress([], { pageSize: 1, fields: 'files(id)' }),
};

type Finding = Pick<CapabilityEvidenceSchema, 'status' | 'code'>;
const missingScope: Finding = { status: 'missing-scope', code: 'scope-required' };
const findingOf: Partial<Record<ReadObstacle, Finding>> = {
  'missing-scope': missingScope,
  'admin-required': { status: 'admin-required', code: 'admin-consent-required' },
  'needs-login': { status: 'needs-login', code: 'credential-rejected' },
  unreachable: { status: 'unreachable', code: 'network-failed' },
};

/** Reads the mail, the calendars and the files of accounts at Google. */
export class GoogleReader implements OutsideReader {
  readonly #closing = new AbortController();

  constructor(
    private readonly accounts: Accounts,
    private readonly tokens: AccessTokens,
  ) {}

  assert(connectionId: string, action: string, revision?: number): void {
    const hindrance = this.accounts.hindrance(connectionId, revision === undefined ? {} : { revision });
    if (hindrance) throw new ConnectionReadError(hindrance);
    const { auth, capabilities } = this.accounts.inspect(connectionId);
    if (auth !== 'authorized') throw needsLogin();
    const capability = capabilities.find(({ capabilityId }) => capabilityId === readCapability(action));
    if (capability?.missingScopes.length !== 0) throw new ConnectionReadError('missing-scope');
  }

  async read(request: ConnectionReadSchema, signal?: AbortSignal): Promise<ReadValue> {
    const { id, action } = request;
    this.assert(id, action);
    const { revision } = this.accounts.get(id);
    const answer = await find(this.#requests(id, signal), request);
    this.assert(id, action, revision);
    const { source, format, content, partial = false, nextPageToken = null } = answer;
    const fetchedAt = new Date().toISOString();
    return { source: source.href, format, content, partial, nextPageToken, action, fetchedAt, revision };
  }

  /** Each service speaks for itself: one that fails hides nothing of the others. */
  async check(id: string, signal?: AbortSignal) {
    const { accounts } = this;
    const hindrance = accounts.hindrance(id, {});
    if (hindrance) throw new ConnectionReadError(hindrance);
    const { auth, revision, capabilities } = accounts.inspect(id);
    if (auth !== 'authorized') throw needsLogin();

    const requests = this.#requests(id, signal);
    const findings = await Promise.all(
      capabilities.map(async ({ capabilityId, missingScopes }) => {
        const isAllowed = missingScopes.length === 0;
        return { capabilityId, ...(isAllowed ? await probe(requests, capabilityId) : missingScope) };
      }),
    );
    if (accounts.get(id).auth === 'authorized') {
      const now = Date.now();
      await accounts.checked(
        id,
        revision,
        findings.map((finding) => found(now, finding)),
      );
    }
    return accounts.inspect(id);
  }

  async close(): Promise<void> {
    this.#closing.abort();
  }

  #requests(id: string, caller: AbortSignal | undefined): GoogleRequests {
    return new GoogleRequests(this.tokens, id, eitherSignal(this.#closing.signal, caller));
  }
}

const failed: Finding = { status: 'error', code: 'check-failed' };

async function probe(requests: GoogleRequests, capabilityId: string): Promise<Finding> {
  const url = probes[capabilityId]?.();
  if (!url) return failed;
  try {
    await requests.bytes(url);
    return { status: 'available', code: 'verified' };
  } catch (error) {
    if (!(error instanceof ConnectionReadError)) return failed;
    if (error.reason === 'cancelled') throw error;
    return findingOf[error.reason] ?? failed;
  }
}

function find(requests: GoogleRequests, request: ConnectionReadSchema): Promise<Found> {
  switch (request.action) {
    case 'gmail.search':
      return searchMail(requests, request);
    case 'gmail.message':
      return readMessage(requests, request);
    case 'gmail.thread':
      return readThread(requests, request);
    case 'calendar.list':
      return listCalendars(requests, request);
    case 'calendar.events':
      return listEvents(requests, request);
    case 'drive.search':
      return searchFiles(requests, request);
    case 'drive.metadata':
      return describeFile(requests, request);
    case 'drive.content':
      return readFileText(requests, request);
    case 'connector.read':
      throw new ConnectionReadError('invalid-response');
  }
}
