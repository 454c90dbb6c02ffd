import type { z } from 'zod';

/** Like `parse`, with a message that can be shown to a person. */
export function plainCheck<Schema extends z.ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const { data, error } = schema.safeParse(value);
  if (!error) return data as z.output<Schema>;
  const faults = error.issues.map(({ path, message }) => [...path, message].join(': '));
  throw new Error(faults.join(' '));
}
