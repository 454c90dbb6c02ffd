import { z } from 'zod';

/** The arguments of a tool as a model is told of them. Not every provider knows "oneOf"; here "anyOf" says the same. */
export const parametersOf = (schema: z.ZodType): Record<string, unknown> =>
  z.toJSONSchema(schema, {
    io: 'input',
    override({ jsonSchema }) {
      const { oneOf } = jsonSchema;
      delete jsonSchema.oneOf;
      if (oneOf) jsonSchema.anyOf = oneOf;
    },
  });

/** More would not help: they come from one mistake, or from too many to mend at once. */
const MAX_FAULTS = 40;

/** Gives what a tool was called with, or throws what is wrong with it: a line for each fault, with its place. */
export function readArguments<Schema extends z.ZodType>(schema: Schema, args: unknown): z.output<Schema> {
  const { data, error } = schema.safeParse(args);
  if (!error) return data as z.output<Schema>;
  const faults = new Set(error.issues.map(({ path, message }) => sentence(z.core.toDotPath(path), message)));
  const kept = [...faults].slice(0, MAX_FAULTS);
  const more = faults.size - kept.length;
  throw new Error(
    ['Nothing was sent. Correct the call:', ...kept, ...(more > 0 ? [`And ${more} more.`] : [])].join('\n'),
  );
}

const sentence = (place: string, message: string) => (place ? `- ${place}: ${message}` : `- ${message}`);
