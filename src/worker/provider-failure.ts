import type { WorkerFailureKind } from '../contracts/executions/worker-messages.js';
import { CODEX } from '../contracts/models/codex.js';
import { redactDetail } from '../kernel/redaction.js';

/** A profile with which no execution can run. */
export class ProfileError extends Error {
  constructor(readonly kind: 'credential-missing' | 'model-unavailable') {
    super(kind);
  }
}

/** The first that matches wins. */
const kinds: readonly (readonly [WorkerFailureKind, RegExp])[] = [
  ['credential-rejected', /authentication_error|invalid_api_key|no auth credentials|\b40[13]\b/i],
  ['model-unavailable', /not a valid model id|model_not_found|no endpoints found|no allowed providers|\b404\b/i],
  ['timeout', /aborted.*timeout|timeout.*aborted/is],
];

export const classifyProviderError = (message: string): WorkerFailureKind =>
  kinds.find(([, sign]) => sign.test(message))?.[0] ?? 'failed';

const codexAdvice: readonly (readonly [RegExp, string])[] = [
  [
    /NODE_EXTRA_CA_CERTS/,
    'The certificate at the service is not trusted here. Where a company inspects secure connections, name the file of its certificate in NODE_EXTRA_CA_CERTS, or set NODE_USE_SYSTEM_CA=1 (Node 22.19, 24.6 and newer), and start again.',
  ],
  [
    /fetch failed|terminated|ECONN|ENOTFOUND|EAI_AGAIN|UND_ERR|network|socket/i,
    'The model connection failed or its response stream was interrupted. Retry the request. If it continues, check the connection and transport diagnostics; signing in again is not required by this error.',
  ],
  [
    /401|authentication_error|invalid_api_key|credential-rejected/i,
    'Codex authentication was rejected. Check your sign-in in Configuration.',
  ],
  [
    /403|404|model.not.found|model-unavailable/is,
    'Codex denied access to this request or model. Check model access and account permissions in Configuration.',
  ],
  [
    /overloaded|503|service.unavailable/is,
    'The Codex service is temporarily overloaded or unavailable. Wait briefly, then retry; signing in again will not resolve server overload.',
  ],
  [/429|usage limit|rate.limit/is, 'Codex usage or rate limit reached. Wait before retrying and check your usage.'],
];

/** Providers name the request that failed. The digits in it are no status. */
const REQUEST_ID = /\b(req_\w+|[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12})\b/gi;

/** One line for the user about what went wrong at a provider. */
export const failureDetail = (provider: string, message: string, secrets: Iterable<string>): string =>
  provider === CODEX ? codexFailureDetail(message.replace(REQUEST_ID, '')) : redactDetail(message, secrets);

/** Advice in place of the provider's words, none of which reaches the user of a subscription. */
export const codexFailureDetail = (message: string): string =>
  codexAdvice.find(([sign]) => sign.test(message))?.[1] ??
  'The Codex request failed. Inspect the execution diagnostics for the cause, then retry.';
