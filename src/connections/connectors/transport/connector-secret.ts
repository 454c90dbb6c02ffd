import { z } from 'zod';
import type { TransportDefinitionSchema } from '../../../contracts/connections/transport-definition.js';

const StoredSchema = z.strictObject({ place: z.string(), secret: z.string() });

/** What a secret is for. A definition can be saved again, and then name another place. */
const placeOf = ({ transport, baseUrl, executable }: TransportDefinitionSchema): string =>
  JSON.stringify([transport, baseUrl, executable]);

/** The secret with the address or program that it is for. */
export const sealedFor = (definition: TransportDefinitionSchema, secret: string): string =>
  JSON.stringify({ place: placeOf(definition), secret } satisfies z.output<typeof StoredSchema>);

/** The stored secret, unless it was saved for another place. */
export function secretFor(definition: TransportDefinitionSchema, stored: string): string | undefined {
  try {
    const { place, secret } = StoredSchema.parse(JSON.parse(stored));
    return place === placeOf(definition) ? secret : undefined;
  } catch {
    return undefined; // nobody knows what it was saved for, and the parser's own words would quote it
  }
}
