import { z } from 'zod';

/**
 * A text of `min` to `max` UTF-16 units, as `length` counts them. Zod's own `max` counts code points and would let
 * twice as much pass.
 */
export const text = (min: number, max: number) => limited(z.string(), min, max);

/** The same, measured and kept without the blanks around it. */
export const trimmedText = (min: number, max: number) => limited(z.string().trim(), min, max);

const limited = (schema: z.ZodString, min: number, max: number) =>
  schema
    .refine(({ length }) => length >= min && length <= max, `Use ${min} to ${max} characters.`)
    .meta({ ...(min > 0 && { minLength: min }), maxLength: max });
