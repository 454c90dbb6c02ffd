import { z } from 'zod';

type TextRecord<Value extends z.ZodType> = z.ZodRecord<z.ZodType<string, string>, Value>;

/**
 * A JSON object whose keys are text that somebody chose. Zod's own record loses the key `__proto__`, and what comes out
 * of it has a `constructor` that nobody wrote.
 */
export const textRecord = <Value extends z.ZodType>(key: z.ZodType<string, string>, value: Value) =>
  new TextRecord({ type: 'record', keyType: key, valueType: value }) as TextRecord<Value>;

const TextRecord: z.core.$constructor<TextRecord<z.ZodType>> = z.core.$constructor('TextRecord', (schema, def) => {
  z.ZodRecord.init(schema, def);
  const { parse } = schema._zod;
  schema._zod.parse = (payload, context) => {
    const { value: input, issues } = payload;
    if (!z.core.util.isPlainObject(input)) return parse(payload, context);
    const run = (part: z.core.$ZodType, key: string, value: unknown) => {
      const result = part._zod.run({ value, issues: [] }, context);
      if (result instanceof Promise) throw new z.core.$ZodAsyncError();
      if (result.issues.length > 0) issues.push(...z.core.util.prefixIssues(key, result.issues));
      return result.value;
    };
    const isAnyKey = def.keyType instanceof z.ZodString && !def.keyType.def.checks?.length;
    const output: Record<string, unknown> = Object.create(null);
    for (const key of Object.keys(input)) {
      if (!isAnyKey) run(def.keyType, key, key);
      output[key] = run(def.valueType, key, input[key]);
    }
    payload.value = output;
    return payload;
  };
});
