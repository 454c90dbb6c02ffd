import { isRecord } from '../../../contracts/json.js';
import { field, listField, mappingField, plain, textField } from './fields.js';
import { isExternal, type OpenApiReading, resolveOpenApiRef } from './references.js';

const bounds = [
  'minimum',
  'maximum',
  'exclusiveMinimum',
  'exclusiveMaximum',
  'multipleOf',
  'minLength',
  'maxLength',
  'minItems',
  'maxItems',
];

/** The type of a value and the rules that it follows, in one line. */
export function formatSchemaDescriptor(reading: OpenApiReading, unresolved: unknown, label: string): string {
  const schema = resolveOpenApiRef(reading, unresolved, label);
  if (!isRecord(schema)) return 'any';
  const reference = textField(schema, '$ref');
  const given = (key: string) => field(schema, key) !== undefined;
  const show = (key: string, value = field(schema, key)) => `${key}: ${plain(value)}`;
  return [
    ...(reference !== undefined && isExternal(reference) ? [show('$ref')] : []),
    typeOf(reading, schema, label),
    ...(textField(schema, 'format') === undefined ? [] : [show('format')]),
    ...['nullable', 'readOnly', 'writeOnly'].filter((flag) => field(schema, flag) === true),
    ...['default', 'const'].filter(given).map((key) => show(key, JSON.stringify(field(schema, key)))),
    ...enumOf('enum', schema),
    ...enumOf('items enum', field(schema, 'items')),
    ...bounds.filter(given).map((bound) => show(bound)),
    ...(textField(schema, 'pattern') === undefined ? [] : [show('pattern')]),
    ...(field(schema, 'uniqueItems') === true ? ['uniqueItems: true'] : []),
  ].join(', ');
}

function typeOf(reading: OpenApiReading, schema: unknown, label: string): string {
  const type = listField(schema, 'type')?.map(plain).join('|') ?? textField(schema, 'type') ?? impliedType(schema);
  const items = field(schema, 'items');
  if (type !== 'array' || items === undefined) return type;
  const item = resolveOpenApiRef(reading, items, `${label}[]`);
  return `array<${textField(item, 'type') ?? (mappingField(item, 'properties') ? 'object' : 'any')}>`;
}

function impliedType(schema: unknown): string {
  if (field(schema, 'properties') !== undefined) return 'object';
  if (field(schema, 'items') !== undefined) return 'array';
  return ['oneOf', 'anyOf', 'allOf'].find((key) => field(schema, key) !== undefined) ?? 'any';
}

function enumOf(name: string, schema: unknown): string[] {
  const values = listField(schema, 'enum') ?? [];
  if (values.length === 0) return [];
  return [`${name}: [${values.map((value) => JSON.stringify(value)).join(', ')}] (${values.map(plain).join('|')})`];
}
