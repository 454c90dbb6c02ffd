import { z } from 'zod';

/** Either letter case. `z.uuid()` would also take the all-zero and all-one ids, which name nothing. */
export const UuidSchema = z
  .string()
  .regex(/^[0-9a-fA-F]{8}-[0-9a-fA-F]{4}-[1-8][0-9a-fA-F]{3}-[89abAB][0-9a-fA-F]{3}-[0-9a-fA-F]{12}$/, 'Invalid UUID');

/** A SHA-256 digest in lower-case hexadecimal. */
export const DigestSchema = z.string().regex(/^[0-9a-f]{64}$/, 'Invalid SHA-256 digest');

export const hasRepeats = (values: readonly unknown[]): boolean => new Set(values).size < values.length;

/** A list of ids in which none occurs twice. */
export const distinctIds = <Id extends z.ZodType<string>>(id: Id, message: string) =>
  z
    .array(id)
    .refine((ids) => !hasRepeats(ids), message)
    .meta({ uniqueItems: true });
