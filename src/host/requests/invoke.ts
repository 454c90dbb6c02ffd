import type { AgentRequestContext, Call } from '../../contracts/call.js';
import { type Envelope, failure } from '../../contracts/failure.js';
import { MAX_JSON_BYTES, TOO_DEEP } from '../../contracts/limits.js';
import { type Operation, Refusal } from '../../contracts/operation.js';
import type { Registry } from '../../contracts/registry.js';
import { type Request, RequestSchema } from '../../contracts/request.js';
import { canonicalJson, sha256 } from '../../kernel/json.js';
import { type AgentEventSources, followSuccess } from './agent-events.js';
import type { Dispatch } from './dispatch.js';
import { failingFields } from './failing-fields.js';
import { failureOf } from './failure-of.js';
import { ReplayTable, replayKey } from './idempotency.js';

/** An envelope and its JSON text: a reply is written out once, for its size and for its way to the caller. */
export interface Reply {
  readonly envelope: Envelope;
  readonly text: string;
}

/** The one way in. It never rejects: whatever goes wrong is told by the envelope. */
export type Invoke = (request: unknown, signal?: AbortSignal, agent?: AgentRequestContext) => Promise<Reply>;

export interface InvokeParts extends AgentEventSources {
  readonly registry: Registry;
  readonly dispatch: Dispatch;
  readonly workspaceDirectory: () => string | null;
}

export function createInvoke(parts: InvokeParts): Invoke {
  const tables = new Map<string, ReplayTable<Reply>>();
  /** Models copy the keys of examples, one run like the next: each run has its own, until it ends. */
  const replaysOf = (agent: AgentRequestContext | undefined): ReplayTable<Reply> => {
    const owner = agent?.executionId ?? 'user';
    const known = tables.get(owner);
    if (known) return known;
    const replays = new ReplayTable<Reply>();
    tables.set(owner, replays);
    void agent?.ended?.then(() => tables.delete(owner));
    return replays;
  };

  return async (raw, signal, agent) => {
    const { data: request, error } = RequestSchema.safeParse(raw);
    if (error) return written('request', failure('INVALID_REQUEST', 'request', failingFields(error, '')));
    const { operation, input = {}, idempotencyKey } = request;
    const call: Call = {
      signal,
      agent,
      key: idempotencyKey,
      userStarted: true,
      actsForUser: !agent,
      handoffSources: [],
    };
    const start = () => perform(parts, { operation, input }, call);
    try {
      const key = replayKey(parts.registry, operation, idempotencyKey);
      if (key === undefined) return await start();
      return await replaysOf(agent).replyTo(key, fingerprint({ operation, input }), start);
    } catch (refusal) {
      return written(operation, failureOf(refusal, operation));
    }
  };
}

/** Equal for a request and its repeat, in whatever order the fields come. */
function fingerprint(request: Request): string {
  try {
    return sha256(canonicalJson(request));
  } catch {
    throw new Refusal('INVALID_REQUEST', TOO_DEEP, ['input']);
  }
}

async function perform(parts: InvokeParts, { operation, input }: Request, call: Call): Promise<Reply> {
  const workspaceDirectory = parts.workspaceDirectory();
  const contract = parts.registry.operations.get(operation);
  const envelope = await parts.dispatch(operation, input, call).then(
    (data): Envelope => checked(contract, operation, data),
    (error) => failureOf(error, operation),
  );
  const reply = written(operation, envelope);
  if (contract && reply.envelope.ok) {
    await followSuccess(parts, { operation, contract, input, data: reply.envelope.data, workspaceDirectory });
  }
  return reply;
}

/** Whether the data keep the contract. What the check would make of them is not what the service answered. */
function checked(contract: Operation | undefined, operation: string, data: unknown): Envelope {
  const error = contract?.reply.safeParse(data).error;
  if (!error) return { ok: true, data };
  console.error(`The reply of ${operation} breaks its contract:`, error);
  return failure('INTERNAL_ERROR', operation);
}

function written(operation: string, envelope: Envelope): Reply {
  const text = JSON.stringify(envelope);
  if (Buffer.byteLength(text) <= MAX_JSON_BYTES) return { envelope, text };
  return written(operation, failure('INTERNAL_ERROR', operation, [], 'Response exceeded the documented byte limit.'));
}
