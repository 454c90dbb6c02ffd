/*
 * Splits the session reply by `state`: signed out carries no other field, while signed in and
 * expired share one set of details.
 */
import { z } from 'zod';

export const ruravOtatus = z.discriminatedUnion('state', [
  z.strictObject({ state: z.literal('signed-out') }),
  z.strictObject({
    state: z.enum(['signed-in', 'expired']),
    account: z.string(),
    rootUrl: z.string(),
    expiry: z.string(),
    rootReachable: z.boolean(),
    rootDetail: z.string().optional(),
  }),
]);
export type ruravOtatus = z.output<typeof ruravOtatus>;
