import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import { readJson } from '../../contracts/json.js';
import { Refusal } from '../../contracts/operation.js';
import { FetchError, type FetchedResponse, fetchWhole } from '../../kernel/fetch.js';
import { ConnectionReadError, type ReadObstacle } from '../errors.js';
import { type AccessTokens, needsLogin } from './access-tokens.js';

const TIMEOUT_MS = 30_000;
/** The longest answer. Texts in it are a third larger than what they say. */
const MAX_BYTES = 12 * 2 ** 20;
const RETRIES = 3;
const LONGEST_PAUSE_MS = 20_000;

const LIMITED = 'unreachable: Google is asked too often at the moment. Try again in a few minutes.';
const USED_UP =
  'unreachable: What Google answers in a day is used up, for this account or for the Google client in use. Try again tomorrow.';
const UNASKABLE = 'Google does not understand this request. Check its query, ids and pageToken.';

const ErrorSchema = z.object({
  error: z.object({ message: z.string().default(''), errors: z.array(z.object({ reason: z.string() })).min(1) }),
});

const obstacles: ReadonlyMap<string, readonly [ReadObstacle, string?]> = new Map([
  ['insufficientPermissions', ['missing-scope']],
  [
    'accessNotConfigured',
    ['client-not-configured', 'client-not-configured: This service is not switched on for the Google client in use.'],
  ],
  ['domainPolicy', ['admin-required', 'admin-required: The administrator of this account does not allow it.']],
  ['exportSizeLimitExceeded', ['too-large']],
  ['fileNotDownloadable', ['unsupported-format']],
  ['dailyLimitExceeded', ['unreachable', USED_UP]],
  ['quotaExceeded', ['unreachable', USED_UP]],
]);
const limits = ['rateLimitExceeded', 'userRateLimitExceeded'];

/** Asks Google for one account, for as long as its caller waits. */
export class GoogleRequests {
  constructor(
    private readonly tokens: AccessTokens,
    private readonly connectionId: string,
    private readonly signal?: AbortSignal,
  ) {}

  async json<Answer>(schema: z.ZodType<Answer>, url: URL): Promise<Answer> {
    const answer = schema.safeParse(readJson(String(await this.bytes(url))));
    if (answer.success) return answer.data;
    throw new ConnectionReadError('invalid-response', 'invalid-response: Google has answered in an unknown form.');
  }

  async bytes(url: URL, maxBytes = MAX_BYTES): Promise<Buffer> {
    const { connectionId, signal } = this;
    const token = await this.tokens.get(connectionId, signal);
    let response = await this.#patiently(url, token, maxBytes);
    if (response.status === 401) {
      response = await this.#patiently(url, await this.tokens.get(connectionId, signal, token), maxBytes);
    }
    if (response.status !== 200) throw refusalOf(response);
    return response.body;
  }

  /** Asks again when Google wants it later. */
  async #patiently(url: URL, token: string, maxBytes: number): Promise<FetchedResponse> {
    for (let retry = 0; ; retry++) {
      const response = await this.#ask(url, token, maxBytes);
      const reason = reasonOf(response);
      if (obstacles.has(reason) || (response.status !== 429 && !limits.includes(reason))) return response;
      const pause = askedPause(response) ?? 1_000 * 2 ** retry;
      if (retry === RETRIES || pause > LONGEST_PAUSE_MS) throw new ConnectionReadError('unreachable', LIMITED);
      await wait(pause, undefined, { signal: this.signal }).catch(() => {
        throw new ConnectionReadError('cancelled');
      });
    }
  }

  async #ask(url: URL, token: string, maxBytes: number): Promise<FetchedResponse> {
    const headers = { authorization: `Bearer ${token}` };
    try {
      return await fetchWhole(url, { headers, timeoutMs: TIMEOUT_MS, maxBytes, signal: this.signal });
    } catch (error) {
      const code = error instanceof FetchError ? error.code : undefined;
      if (code === 'aborted') throw new ConnectionReadError('cancelled');
      throw new ConnectionReadError(code === 'too-large' ? 'too-large' : 'unreachable');
    }
  }
}

function refusalOf(response: FetchedResponse): Refusal {
  const { status } = response;
  if (status === 401) return needsLogin();
  if (status === 400) return new Refusal('INVALID_REQUEST', UNASKABLE);
  if (status >= 500) return new ConnectionReadError('unreachable');
  const known = obstacles.get(reasonOf(response));
  return new ConnectionReadError(...(known ?? ([status === 403 ? 'forbidden' : 'not-found'] as const)));
}

/** Why Google refuses; empty when it does not, or does not say. */
function reasonOf({ status, body }: FetchedResponse): string {
  const answer = status === 403 || status === 429 ? ErrorSchema.safeParse(readJson(String(body))).data : undefined;
  if (!answer) return '';
  const { message, errors } = answer.error;
  const reason = errors[0]?.reason ?? '';
  return limits.includes(reason) && /\bper day\b/i.test(message) ? 'dailyLimitExceeded' : reason; // only the text tells
}

/** For how long Google wants to be left alone: it says so in seconds, or with a date. */
function askedPause({ headers }: FetchedResponse): number | undefined {
  const asked = headers.get('retry-after');
  if (asked === null) return undefined;
  const pause = /^\d+$/.test(asked) ? Number(asked) * 1_000 : Date.parse(asked) - Date.now();
  return Number.isNaN(pause) ? undefined : Math.max(0, pause);
}
