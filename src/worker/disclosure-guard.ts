import type { Api, Model } from '@ulmira/pi-runtime';
import { ModelDestinationSchema, sameDestination } from '../contracts/connections/consent.js';
import type { RequestLayer } from './request-layers.js';

/** The wire formats of which we know where in a request the conversation travels. */
const reviewedApis: ReadonlySet<string> = new Set<Api>([
  'openai-completions',
  'openai-responses',
  'anthropic-messages',
  'openai-codex-responses',
]);

const refusal = () =>
  new Error(
    'Connected-data disclosure is no longer authorized. Review app access for the source connection in its Connect card.',
  );

/**
 * Lets a session whose conversation holds account data speak to nobody but the model that the user approved, and asks
 * anew before every single request whether the approval still stands.
 */
export function bindConnectionTransport(
  approved: ModelDestinationSchema,
  authorize: (destination: ModelDestinationSchema) => Promise<boolean>,
): RequestLayer {
  const destination = ModelDestinationSchema.parse(approved);
  if (!reviewedApis.has(destination.api)) throw refusal();
  return (request) => (model, context, options) => {
    if (model.provider !== destination.provider || model.id !== destination.model || model.api !== destination.api) {
      throw refusal();
    }
    let observed: ModelDestinationSchema | undefined;
    return request(model, context, {
      ...options,
      transport: 'sse',
      onPayload: async (payload, actual) => {
        observed = approvedDestination(actual, destination);
        return (await options.onPayload?.(payload, actual)) ?? payload;
      },
      fetch: async (input, init) => {
        const address = new URL(input instanceof Request ? input.url : input);
        if (!observed || !isBelow(address, destination.baseUrl) || !(await authorize(observed))) throw refusal();
        init?.signal?.throwIfAborted();
        return fetch(input, { ...init, redirect: 'error' });
      },
    });
  };
}

function approvedDestination({ provider, id, api, baseUrl }: Model, approved: ModelDestinationSchema) {
  const { data: actual } = ModelDestinationSchema.safeParse({ provider, model: id, api, baseUrl });
  if (!actual || !sameDestination(actual, approved)) throw refusal();
  return actual;
}

function isBelow({ origin, username, password, pathname }: URL, baseUrl: string): boolean {
  const base = new URL(baseUrl);
  const folder = base.pathname.replace(/\/$/, '');
  return origin === base.origin && !username && !password && (pathname === folder || pathname.startsWith(`${folder}/`));
}
