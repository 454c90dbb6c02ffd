import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { text } from '../text.js';
import { ConnectionBindingsSchema, hasConnectionCapability, sameBindings } from './connection-bindings.js';

function isFixedHttpsEndpoint(text: string): boolean {
  if (!URL.canParse(text)) return false;
  const { protocol, username, password, search, hash } = new URL(text);
  return protocol === 'https:' && !(username || password || search || hash);
}

/** Where account data goes when a model reads it. */
export const ModelDestinationSchema = z.strictObject({
  provider: text(1, 100),
  model: text(1, 200),
  api: text(1, 100),
  baseUrl: text(0, 1_000).refine(
    isFixedHttpsEndpoint,
    'A fixed HTTPS model endpoint without embedded credentials is required',
  ),
});
export type ModelDestinationSchema = z.output<typeof ModelDestinationSchema>;

export const sameDestination = (left: ModelDestinationSchema, right: ModelDestinationSchema): boolean =>
  left.provider === right.provider &&
  left.model === right.model &&
  left.api === right.api &&
  new URL(left.baseUrl).href === new URL(right.baseUrl).href;

/** All that the consent for a single agent can cover. */
export const reviewedCapabilities: readonly string[] = ['gmail.read', 'calendar.read', 'drive.read'];

/** The user's approval to send the data of these accounts to one model. Without a scope it is for one agent. */
export const ConnectionConsentSchema = z
  .strictObject({
    scope: z.literal('application').optional(),
    id: UuidSchema,
    policyVersion: z.literal(1),
    approvedAt: z.iso.datetime(),
    destination: ModelDestinationSchema,
    bindings: ConnectionBindingsSchema,
    authorizations: z.array(z.strictObject({ connectionId: UuidSchema, generation: z.int().min(0) })).max(100),
  })
  .refine(({ scope, bindings, authorizations }) => {
    const authorized = new Set(authorizations.map(({ connectionId }) => connectionId));
    return (
      bindings.length > 0 &&
      authorized.size === authorizations.length &&
      authorized.size === bindings.length &&
      bindings.every(({ connectionId }) => authorized.has(connectionId)) &&
      (scope === 'application' ||
        bindings.every(({ capabilities }) => capabilities.every((id) => reviewedCapabilities.includes(id))))
    );
  }, 'Consent requires exactly one authorization generation for every selected account and reviewed capabilities only');
export type ConnectionConsentSchema = z.output<typeof ConnectionConsentSchema>;

/**
 * Whether data of this capability may go to the model. The approval holds for exactly the accounts, the
 * destination and the sign-ins that the user saw: any change since then voids it.
 */
export function permitsConnectionData(request: {
  consent?: ConnectionConsentSchema | null;
  destination: ModelDestinationSchema;
  bindings: ConnectionBindingsSchema;
  connectionId: string;
  capabilityId: string;
  authorizationGeneration: number;
}): boolean {
  const consent = ConnectionConsentSchema.safeParse(request.consent);
  const destination = ModelDestinationSchema.safeParse(request.destination);
  return (
    consent.success &&
    destination.success &&
    sameDestination(consent.data.destination, destination.data) &&
    sameBindings(consent.data.bindings, request.bindings) &&
    hasConnectionCapability(consent.data.bindings, request.connectionId, request.capabilityId) &&
    consent.data.authorizations.some(
      ({ connectionId, generation }) =>
        connectionId === request.connectionId && generation === request.authorizationGeneration,
    )
  );
}
