import { z } from 'zod';
import { text } from '../../contracts/text.js';

/** The host checks the rest: whether the operation exists, and whether it takes this input. */
export const OperationCall = z.strictObject({
  operation: text(1, 100),
  input: z.record(z.string(), z.unknown()).default(() => ({})),
  idempotencyKey: text(0, 80).optional(),
});
export type OperationCall = z.output<typeof OperationCall>;
