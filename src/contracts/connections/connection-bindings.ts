import { z } from 'zod';
import { distinctIds, UuidSchema } from '../identifiers.js';

const CapabilityIdSchema = z.string().regex(/^[A-Za-z0-9._-]{1,100}$/, 'Invalid capability');

/** One connected account and what of it may be used. */
export const ConnectionBindingSchema = z.strictObject({
  connectionId: UuidSchema,
  capabilities: distinctIds(CapabilityIdSchema, 'Duplicate capability').min(1).max(50),
});
export type ConnectionBindingSchema = z.output<typeof ConnectionBindingSchema>;

/** The accounts that somebody may use, or those whose data went into something. The order has no meaning. */
export const ConnectionBindingsSchema = z
  .array(ConnectionBindingSchema)
  .max(100)
  .refine(
    (bindings) => new Set(bindings.map(({ connectionId }) => connectionId)).size === bindings.length,
    'Duplicate connection',
  );
export type ConnectionBindingsSchema = z.output<typeof ConnectionBindingsSchema>;

/** Orders by UTF-16 units, so that every machine writes the same list. */
const ordered = (bindings: ConnectionBindingsSchema): ConnectionBindingsSchema =>
  bindings
    .map(({ connectionId, capabilities }) => ({ connectionId, capabilities: capabilities.toSorted() }))
    .sort((left, right) => (left.connectionId < right.connectionId ? -1 : 1));

/** The union of both lists, in one fixed order. Throws when it outgrows a binding list. */
export function mergeConnectionSources(
  left: ConnectionBindingsSchema,
  right: ConnectionBindingsSchema,
): ConnectionBindingsSchema {
  const merged = new Map<string, Set<string>>();
  for (const { connectionId, capabilities } of [...left, ...right]) {
    merged.set(connectionId, new Set([...(merged.get(connectionId) ?? []), ...capabilities]));
  }
  return ConnectionBindingsSchema.parse(
    ordered([...merged].map(([connectionId, capabilities]) => ({ connectionId, capabilities: [...capabilities] }))),
  );
}

export const hasConnectionCapability = (
  bindings: ConnectionBindingsSchema | undefined,
  connectionId: string,
  capabilityId: string,
): boolean =>
  bindings?.some((binding) => binding.connectionId === connectionId && binding.capabilities.includes(capabilityId)) ??
  false;

/** Whether `bindings` grants everything that `sources` names. */
export const includesConnectionSources = (
  bindings: ConnectionBindingsSchema | undefined,
  sources: ConnectionBindingsSchema = [],
): boolean =>
  sources.every(({ connectionId, capabilities }) =>
    capabilities.every((capability) => hasConnectionCapability(bindings, connectionId, capability)),
  );

/** What of the sources `bindings` grants. */
export const grantedSources = (
  bindings: ConnectionBindingsSchema,
  sources: ConnectionBindingsSchema,
): ConnectionBindingsSchema =>
  sources.flatMap(({ connectionId, capabilities }) => {
    const granted = capabilities.filter((capability) => hasConnectionCapability(bindings, connectionId, capability));
    return granted.length > 0 ? [{ connectionId, capabilities: granted }] : [];
  });

/** Whether both lists grant the same, whatever their order. */
export const sameBindings = (left: ConnectionBindingsSchema, right: ConnectionBindingsSchema): boolean =>
  JSON.stringify(ordered(left)) === JSON.stringify(ordered(right));
