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
  const types = said.type ? listOf(said.type) : typesOf(listOf(said.enum));
  const { anyOf = oneOf ?? types.map((type) => ({ type })), ...all } = said;
  const alternatives = listOf(anyOf).filter(isRecord);
  const filled = alternatives.filter(({ type }) => type !== 'null');
  if (filled.length > 0) {
    const known = filled.map((one) => googleSchema(joined(one, all)));
    if (filled.length === alternatives.length) return { anyOf: known };
    // Each can be nothing: of all together, the package would say so beside them.
    const orNothing = known.map((one) => ({ anyOf: [one, { type: 'null' }] }));
    return orNothing.length === 1 ? orNothing[0] : { anyOf: orNothing };
  }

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

/** Fixed values can be of several types, of which Google wants to know one by one. */
function typesOf(values: unknown[]): string[] {
  const types = new Set(values.map((value) => (value === null ? 'null' : typeof value)));
  return types.size > 1 ? [...types] : [];
}

/** The package follows references to definitions alone, and many tools say that one field is like another. */
export function withDefinitions(schema: Schema): Schema {
  const places: string[] = [];
  const referring = JSON.parse(JSON.stringify(schema), (word, value) => {
    if (word !== '$ref' || typeof value !== 'string' || /^#\/(\$defs|definitions)\/[^/]+$/.test(value)) return value;
    const known = places.indexOf(value);
    return `#/$defs/place_${known < 0 ? places.push(value) - 1 : known}`;
  });
  const found = places.map((place, index) => {
    const [, ...path] = place.split('/');
    return [`place_${index}`, path.reduce((value, name) => value?.[name], referring) ?? {}];
  });
  return { ...referring, $defs: { ...referring.$defs, ...Object.fromEntries(found) } };
}

/** Fields that hold schemas by name. */
const DEFINED = new Set(['$defs', 'definitions']);
const eachOf = (schemas: unknown): Schema =>
  Object.fromEntries(Object.entries(schemas ?? {}).map(([name, schema]) => [name, googleSchema(schema)]));
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** What both schemas say at once, as far as one can say it. */
export const joined = (one: Schema, other: Schema): Schema => ({
  ...other,
  ...one,
  ...(isRecord(one.properties) &&
    isRecord(other.properties) && { properties: { ...other.properties, ...one.properties } }),
  ...(one.required && other.required ? { required: [...listOf(one.required), ...listOf(other.required)] } : {}),
});
