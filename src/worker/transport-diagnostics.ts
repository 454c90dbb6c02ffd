import type { Api } from '@ulmira/pi-runtime';
import type { RequestLayer } from './request-layers.js';

/** How a request to a model failed, without a word that could hold a secret. */
export interface TransportObservation {
  readonly phase: 'connect' | 'http' | 'stream' | 'auth';
  readonly elapsedMs?: number;
  readonly status?: number;
  readonly causes?: readonly TransportCause[];
}
interface TransportCause {
  readonly name: string;
  readonly code?: string;
}

type Fetch = typeof globalThis.fetch;
type Observer = (observation: TransportObservation) => void;

const MAX_CAUSES = 8;
const names = new Set(['Error', 'TypeError', 'AbortError', 'TimeoutError', 'AggregateError']);
const codes =
  /^(?:E[A-Z\d_]{2,50}|(?:UND_ERR|CERT|ERR)_[A-Z\d_]{1,50}|DEPTH_ZERO_SELF_SIGNED_CERT|UNABLE_TO_VERIFY_LEAF_SIGNATURE)$/;

const diagnosticFetchApis: ReadonlySet<Api> = new Set([
  'anthropic-messages',
  'openai-completions',
  'openai-responses',
  'openai-codex-responses',
  'mistral-conversations',
]);

/** Names and codes of an error and of those behind it, outermost first. */
export function transportCauses(error: unknown): TransportCause[] {
  const causes: TransportCause[] = [];
  const seen = new Set<unknown>();
  const visit = (value: unknown) => {
    if (typeof value !== 'object' || value === null || seen.has(value) || causes.length === MAX_CAUSES) return;
    seen.add(value);
    const { name, code, cause, errors } = value as Partial<Record<'name' | 'code' | 'cause' | 'errors', unknown>>;
    causes.push({
      name: typeof name === 'string' && names.has(name) ? name : 'Error',
      ...(typeof code === 'string' && codes.test(code) && { code }),
    });
    visit(cause);
    if (Array.isArray(errors)) errors.forEach(visit);
  };
  visit(error);
  return causes;
}

/** Has the failures of all model requests observed. Nothing else about them changes. */
export const bindTransportDiagnostics =
  (observer: Observer): RequestLayer =>
  (request) =>
  (model, context, options) => {
    if (!diagnosticFetchApis.has(model.api)) return request(model, context, options);
    return request(model, context, { ...options, fetch: diagnosticFetch(options.fetch ?? fetch, observer) });
  };

export function diagnosticFetch(send: Fetch, observer: Observer): Fetch {
  return async (...request) => {
    const startedAt = performance.now();
    const observe = (seen: Omit<TransportObservation, 'elapsedMs'>) => {
      try {
        observer({ ...seen, elapsedMs: Math.round(performance.now() - startedAt) });
      } catch {
        // to be watched must not change what happens
      }
    };
    let response: Response;
    try {
      response = await send(...request);
    } catch (error) {
      observe({ phase: 'connect', causes: transportCauses(error) });
      throw error;
    }
    const { status, body } = response;
    if (!response.ok) observe({ phase: 'http', status });
    if (!body) return response;
    return withBody(
      response,
      observedBody(body, (error) => observe({ phase: 'stream', status, causes: transportCauses(error) })),
    );
  };
}

function observedBody(body: ReadableStream<Uint8Array>, failed: (error: unknown) => void): ReadableStream<Uint8Array> {
  const reader = body.getReader();
  let isCancelled = false;
  return new ReadableStream<Uint8Array>({
    async pull(controller) {
      try {
        const { done, value } = await reader.read();
        if (isCancelled) return;
        if (done) controller.close();
        else controller.enqueue(value);
      } catch (error) {
        if (!isCancelled) failed(error);
        throw error;
      }
    },
    cancel(reason) {
      isCancelled = true;
      return reader.cancel(reason);
    },
  });
}

/** A new response knows nothing of where it came from. */
function withBody(response: Response, body: ReadableStream<Uint8Array>): Response {
  const { url, redirected, type, status, statusText, headers } = response;
  const copy = new Response(body, { status, statusText, headers });
  return Object.defineProperties(copy, {
    url: { value: url },
    redirected: { value: redirected },
    type: { value: type },
  });
}
