import { isRecord } from '../json.js';

type Schema = Record<string, unknown>;

/**
 * Google refuses every request in which a schema says "allOf" or "oneOf", or asks for a field that it does not describe.
 * Its package hands all that on, so the same is said here in words that Google knows.
 */
export function googleSchema(schema: unknown): unknown {
  if (!isRecord(schema)) return schema;
  const { allOf, oneOf, ...own } = schema;
  const said = listOf(allOf).filter(isRecord).reduce(joined, own);
  if (oneOf) said.anyOf ??= oneOf;
  const { properties = {}, required } = said;
  if (required) said.required = listOf(required).filter((name) => Object.hasOwn(properties as Schema, String(name)));
  return Object.fromEntries(
    Object.entries(said).map(([word, value]) => {
      if (word === 'items') return [word, googleSchema(value)];
      if (word === 'anyOf') return [word, listOf(value).map(googleSchema)];
      return [word, NAMED.has(word) && isRecord(value) ? eachOf(value) : value];
    }),
  );
}

/** They hold schemas by name. */
const NAMED = new Set(['properties', '$defs', 'definitions']);
const eachOf = (schemas: Schema): Schema =>
  Object.fromEntries(Object.entries(schemas).map(([name, schema]) => [name, googleSchema(schema)]));
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Both at once, as far as one schema can say it. */
export const joined = (one: Schema, other: Schema): Schema => ({
  ...other,
  ...one,
  ...(isRecord(one.properties) &&
    isRecord(other.properties) && { properties: { ...other.properties, ...one.properties } }),
  ...(one.required && other.required ? { required: [...listOf(one.required), ...listOf(other.required)] } : {}),
});
