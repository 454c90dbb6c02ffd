import { z } from 'zod';
import { isRecord } from '../contracts/json.js';

/**
 * A JSON object whose keys are text that somebody chose, as a `Map`. `__proto__`, `constructor` and `toString` are keys
 * like any other; a plain object would lose or invent them. `JsonStore` writes it as an object again.
 */
export const textMap = <Value extends z.ZodType>(value: Value, key: z.ZodType<string> = z.string()) =>
  z.preprocess(
    (stored) => (isRecord(stored) && !(stored instanceof Map) ? new Map(Object.entries(stored)) : stored),
    z.map(key, value),
  );

/** For `JSON.stringify`: maps become objects, `__proto__` included. */
export const mapsAsObjects = (_key: string, value: unknown): unknown =>
  value instanceof Map ? Object.fromEntries(value) : value;

/** For a patch: a field that is there but undefined changes nothing. Spread as it is, it would bring back the default. */
export const definedFields = <Fields extends object>(fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields;
