import type { z } from 'zod';
import type { families } from '../../contracts/families.js';
import type { Operation } from '../../contracts/operation.js';

type Family = (typeof families)[number];
type Ids<F> = F extends unknown ? keyof F : never;
type Contract<Id, F = Family> = F extends unknown ? (Id extends keyof F ? Extract<F[Id], Operation> : never) : never;

/** What the page can ask of the host, and what comes back. Types alone: the schemas stay out of the page. */
type Operations = {
  [Id in Ids<Family>]: { input: z.input<Contract<Id>['input']>; data: z.output<Contract<Id>['reply']> };
};
export type OperationId = keyof Operations;
export type Input<Id extends OperationId> = Operations[Id]['input'];
export type Data<Id extends OperationId> = Operations[Id]['data'];
