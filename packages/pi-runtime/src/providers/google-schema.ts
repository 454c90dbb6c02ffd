import { isRecord } from '../json.js';

type Schema = Record<string, unknown>;

/**
 * Google refuses every request in which a schema says "allOf" or "oneOf", asks for a field that it does not describe,
 * leaves a type out, or says something beside alternatives. Its package hands all that on, so the same is said here in
 * words that Google knows.
 */
export function googleSchema(schema: unknown): unknown {
  if (!isRecord(schema)) return schema;
  const { allOf, oneOf, ...own } = schema;
  const said = listOf(allOf).filter(isRecord).reduce(joined, own);
  const types = Array.isArray(said.type) ? said.type.map((type) => ({ type })) : undefined;
  const { anyOf = oneOf ?? types, ...all } = said;
  const alternatives = listOf(anyOf).filter(isRecord);
  if (alternatives.length > 0) return { anyOf: alternatives.map((one) => googleSchema(joined(one, all))) };

  const { type = typeOf(all), items, properties, required, enum: several, const: one, ...rest } = all;
  const fixed = (one === undefined ? listOf(several) : [one]).filter(
    (value) => !type || typeof value === (type === 'integer' ? 'number' : type),
  );
  const named = listOf(required).filter((name) => isRecord(properties) && Object.hasOwn(properties, String(name)));
  return {
    ...Object.fromEntries(
      Object.entries(rest).map(([word, value]) => [word, DEFINED.has(word) ? eachOf(value) : value]),
    ),
    ...(type !== undefined && { type }),
    ...(fixed.length > 0 && { enum: fixed }),
    ...(type === 'array' && { items: googleSchema(Array.isArray(items) ? { anyOf: items } : items) }),
    ...(type === 'object' && isRecord(properties) && { properties: eachOf(properties) }),
    ...(type === 'object' && named.length > 0 && { required: named }),
  };
}

/** Where anything will do, most tools mean an object. The package sees for itself what fixed values are. */
function typeOf(schema: Schema): string | undefined {
  if (schema.$ref || schema.enum || 'const' in schema) return undefined;
  return schema.items && !schema.properties ? 'array' : 'object';
}

/** They hold schemas by name. */
const DEFINED = new Set(['$defs', 'definitions']);
const eachOf = (schemas: unknown): Schema =>
  Object.fromEntries(Object.entries(schemas ?? {}).map(([name, schema]) => [name, googleSchema(schema)]));
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Both at once, as far as one schema can say it. */
export const joined = (one: Schema, other: Schema): Schema => ({
  ...other,
  ...one,
  ...(isRecord(one.properties) &&
    isRecord(other.properties) && { properties: { ...other.properties, ...one.properties } }),
  ...(one.required && other.required ? { required: [...listOf(one.required), ...listOf(other.required)] } : {}),
});
