import { z } from 'zod';

/**
 * A text of `min` to `max` UTF-16 units, as `length` counts them. Zod's own `max` counts code points and would let
 * twice as much pass.
 */
export const text = (min: number, max: number) => limited(plain, min, max);

/** Like `text`, measured and kept without the blanks around it. */
export const trimmedText = (min: number, max: number) => limited(trimmed, min, max);

const plain = { schema: z.string(), made: new Map<string, z.ZodString>() };
const trimmed = { schema: z.string().trim(), made: new Map<string, z.ZodString>() };

/** Half of all schemas are such texts, of few lengths. Each is made once, which every start of a program feels. */
function limited({ schema, made }: typeof plain, min: number, max: number): z.ZodString {
  const key = `${min}-${max}`;
  const known = made.get(key);
  if (known) return known;
  const fresh = schema
    .refine(({ length }) => length >= min && length <= max, `Use ${min} to ${max} characters.`)
    .meta({ ...(min > 0 && { minLength: min }), maxLength: max });
  made.set(key, fresh);
  return fresh;
}
