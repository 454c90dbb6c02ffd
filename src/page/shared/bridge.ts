import { type PageEvents, UNLOCK_FIRST } from '../../contracts/desktop/page-bridge.js';
import { type Envelope, errorMetadata, type FailureRecord } from '../../contracts/failure.js';
import type { Data, Input, OperationId } from './operations.js';

/** Each gives a function that removes the listener. */
type Subscriptions = { [Name in keyof PageEvents]: (listener: (event: PageEvents[Name]) => void) => () => void };

/** The object that the host puts into every window, apart from its untyped `invoke`. */
interface HostMembers extends Subscriptions {
  pickPaths(options: { mode: 'file' | 'directory' }): Promise<string[]>;
  chooseAgentBundle(mode: 'export' | 'import'): Promise<string | null>;
  /** The page can follow a navigation target from now on. */
  desktopReady(): Promise<void>;
}

export interface HostObject extends HostMembers {
  invoke(request: { operation: OperationId; input: unknown; idempotencyKey?: string }): Promise<Envelope>;
}

/** Everything that the page can ask of the host. Views get it as their prop `api`. */
export interface Bridge extends HostMembers {
  /** Resolves with a refusal too; it rejects only when the host could not be asked. */
  invoke<Id extends OperationId>(operation: Id, input: Input<Id>, idempotencyKey?: string): Promise<Envelope<Data<Id>>>;
}

const LOCKED_MS = 1_000;

/** Work goes on meanwhile. What the page wants to know of it can wait for the user, and must not look like a failure. */
const isLocked = (answer: Envelope): boolean => !answer.ok && answer.error.message.endsWith(UNLOCK_FIRST);

export const createBridge = (host: HostObject): Bridge => ({
  ...host,
  invoke: async <Id extends OperationId>(operation: Id, input: Input<Id>, idempotencyKey?: string) => {
    const request = { operation, input, ...(idempotencyKey && { idempotencyKey }) };
    let answer = await host.invoke(request);
    while (isLocked(answer)) {
      await new Promise((resolve) => setTimeout(resolve, LOCKED_MS));
      answer = await host.invoke(request);
    }
    return (answer.ok ? answer : { ok: false, error: reasonAlone(answer.error) }) as Envelope<Data<Id>>;
  },
});

/** What kinds of failures there are. What a provider says of a refused key tells nobody where to enter another one. */
const kinds = Object.values(errorMetadata).filter((kind) => kind !== errorMetadata.PROVIDER_CREDENTIAL_REJECTED);

/** The host says what kind of failure it is, and then the reason, which is all that somebody at a window looks for. */
export function reasonAlone<Failure extends { message: string }>(failure: Failure): Failure {
  const kind = kinds.find(({ message }) => failure.message.startsWith(`${message} `));
  const reason = kind && failure.message.slice(kind.message.length + 1);
  return reason ? { ...failure, message: /\p{P}$/u.test(reason) ? reason : `${reason}.` } : failure;
}

/** The host refused. The message is the host's and is shown as it is. */
export class HostRefusal extends Error {
  override readonly name = 'HostRefusal';

  constructor(readonly failure: FailureRecord) {
    super(failure.message);
  }
}

/** For actions that go on only after a success: the data alone, and every failure thrown. */
export async function ask<Id extends OperationId>(
  api: Bridge,
  operation: Id,
  input: Input<Id>,
  idempotencyKey?: string,
): Promise<Data<Id>> {
  const answer = await api.invoke(operation, input, idempotencyKey);
  if (!answer.ok) throw new HostRefusal(answer.error);
  return answer.data;
}

/** For `catch`: the host's own words stay, everything else reads as this. */
export const otherwise =
  (message: string) =>
  (failure: unknown): never => {
    throw failure instanceof HostRefusal ? failure : new Error(message);
  };
