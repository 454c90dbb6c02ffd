import { isRecord } from '../json.js';
import type { RetryAdvice } from '../types.js';
import { readReport } from './error-report.js';
import { redactKey } from './redact-key.js';

export interface Failure extends RetryAdvice {
  /** The HTTP status and the provider's code as words, then what the provider says. Never holds the key. */
  message: string;
}

const MESSAGE_LIMIT = 600;
const OVERFLOW =
  /context.?(length|window|limit|size)|token limit|prompt is too long|request_too_large|too many (input )?tokens|token count.*exceeds|maximum prompt length|reduce the length|input.*too (long|large)/i;
/** Answered with 429: the request holds more tokens than a new account may send in a minute. No waiting changes that. */
const OVER_ALLOWANCE = /request too large/i;
const BAD_KEY = /api.?key.{0,20}(not valid|invalid)|(invalid|incorrect) api.?key/i;
/** Answered with 429 like too many requests at once, but waiting a few seconds does not help. */
const USED_UP = /insufficient_quota|usage_(limit|not_included)|billing|credit/i;
/** The model has slipped in a call, which the provider checks itself. It rarely does so twice. */
const SLIP = /failed to call a function|tool call validation failed/i;
/** Said by local servers, as errors of their own: they won't be able to do it later. */
const BEYOND_SERVER = /requires more system memory|requires --|input is not supported/i;
/** Said of an address, not of a model. */
const NOWHERE = /^(404 )?(page )?not found$/i;
const PASSING = /overloaded|rate_limit|capacity|server_error|api_error|internal|unavailable|timeout/i;

const UNTRUSTED = /CERT|UNABLE_TO_VERIFY/;

/** Turns whatever ended an answer into words for the user and into advice for whoever may try again. */
export function describeFailure(error: unknown, key?: string): Failure {
  const broken = connectionCode(error);
  const report = readReport(error);
  if (broken && !report.status) {
    if (/_(BODY|HEADERS)_TIMEOUT$/.test(broken)) {
      return { message: `The provider has sent nothing for too long (${broken}).`, retryable: 'once' };
    }
    if (UNTRUSTED.test(broken)) {
      return {
        message: `The provider's certificate is not trusted (${broken}). Where a company inspects connections, name its certificate file in NODE_EXTRA_CA_CERTS, or set NODE_USE_SYSTEM_CA=1 (from Node 22.19 or 24.6), and start again.`,
        retryable: false,
      };
    }
    return {
      message: `The network connection to the provider failed (${broken}).`,
      retryable: !/SSL|TLS|answered 4/.test(broken),
    };
  }
  const { status, message: said = 'The provider answered in a form that is not known here.', retryAfterMs } = report;
  const message =
    status === 404 && NOWHERE.test(said)
      ? `${said}. Is the address of the provider complete? Most end in "/v1".`
      : said;
  const code = BAD_KEY.test(message) ? 'invalid_api_key' : report.code;
  const head = [status, code].filter((part) => part !== undefined).join(' ');
  const text = redactKey(`${head}${head && ': '}${message}`.replace(/\s+/g, ' ').trim(), key);
  const passing =
    status === undefined ? PASSING.test(code ?? '') : [408, 409, 425, 429].includes(status) || status >= 500;
  const lasting = USED_UP.test(code ?? '') || BEYOND_SERVER.test(message) || OVER_ALLOWANCE.test(message);
  const tooLong = status === 413 || (status === 429 ? OVER_ALLOWANCE : OVERFLOW).test(`${code} ${message}`);
  return {
    message: text.slice(0, MESSAGE_LIMIT),
    retryable: SLIP.test(message) ? 'once' : passing && !lasting,
    ...(retryAfterMs !== undefined && { retryAfterMs }),
    ...(tooLong && { contextOverflow: true }),
  };
}

/** What was wrong with a connection that could not be made, broke or damaged the answer; mostly the system's code. */
function connectionCode(error: unknown): string | undefined {
  let broken: string | undefined;
  for (let depth = 0; depth < 8 && isRecord(error); depth++) {
    const [, refusal] = /^Proxy [\w ]+\((\d+)\)/.exec(String(error.message)) ?? [];
    if (refusal) return `the proxy answered ${refusal}`;
    if (
      typeof error.code === 'string' &&
      /^(E(?!RR_)[A-Z]|UND_ERR_|CERT_|ERR_(SSL|TLS|HTTP2)|[A-Z_]*CERT|UNABLE_TO_VERIFY)/.test(error.code)
    ) {
      return error.code;
    }
    if (error.name === 'AI_JSONParseError') return 'damaged data';
    if (/^terminated$|^Response stream ended/.test(String(error.message))) broken = 'terminated'; // the cause tells more
    error = error.cause;
  }
  return broken;
}
