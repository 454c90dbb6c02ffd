import { isRecord } from '../../../contracts/json.js';
import { collapse, field, listField, type Mapping, mappingField, textField } from './fields.js';
import { type OpenApiReading, resolveOpenApiRef } from './references.js';
import { formatSchemaDescriptor } from './schema-descriptor.js';

const compositions = ['allOf', 'oneOf', 'anyOf'];
const MAX_COMPOSITIONS = 50;

/** A line for every field of a request or an answer, those of nested objects included, as deep as `maxDepth`. */
export function collectSchemaFieldLines(
  reading: OpenApiReading,
  schema: unknown,
  location: string,
  maxDepth: number,
): readonly string[] {
  const fields = new SchemaFields(reading, location, maxDepth);
  fields.collect(schema);
  return fields.lines;
}

class SchemaFields {
  readonly lines: string[] = [];

  constructor(
    private readonly reading: OpenApiReading,
    /** Where the fields are sent or come back. */
    private readonly location: string,
    private readonly maxDepth: number,
  ) {}

  /** `path` leads from the top to the schema; `composedOf` are the schemas that it is a part of without being a field. */
  collect(unresolved: unknown, path = '', depth = 0, composedOf: readonly unknown[] = []): void {
    const label = path || this.location;
    const schema = resolveOpenApiRef(this.reading, unresolved, label);
    if (!isRecord(schema)) return;
    this.#collectParts(schema, path, depth, [...composedOf, schema]);

    const properties = mappingField(schema, 'properties');
    const required = listField(schema, 'required') ?? [];
    for (const [name, property] of Object.entries(properties ?? {})) {
      this.#addProperty(property, path ? `${path}.${name}` : name, depth, required.includes(name));
    }
    if (!properties && field(schema, 'items') !== undefined) this.#addItems(field(schema, 'items'), path, depth);
  }

  /** Parts of a composition stand at its own depth, so only a look at what is being composed ends a circle of them. */
  #collectParts(schema: Mapping, path: string, depth: number, composing: readonly unknown[]): void {
    const label = path || this.location;
    for (const keyword of compositions) {
      for (const [index, unresolved] of (listField(schema, keyword) ?? []).entries()) {
        this.reading.count(10); // a part that has no field writes nothing, but takes its time
        const partLabel = `${label}.${keyword}[${index}]`;
        const part = resolveOpenApiRef(this.reading, unresolved, partLabel);
        if (keyword !== 'allOf')
          this.#write(`  [${keyword} #${index + 1} for ${label}: ${partTitle(part, index + 1)}]`);
        const isEndless = composing.includes(part) || composing.length > MAX_COMPOSITIONS;
        if (isEndless) this.reading.gap(`Composition of schemas truncated at ${partLabel}`);
        else this.collect(part, path, depth, composing);
      }
    }
  }

  #addProperty(unresolved: unknown, path: string, depth: number, isRequired: boolean): void {
    const { reading, location, maxDepth } = this;
    const property = resolveOpenApiRef(reading, unresolved, path);
    const type = `${formatSchemaDescriptor(reading, property, path)}${isRequired ? ', required' : ''}`;
    this.#write(`  --${path} (${location}, ${type})${describe(property)}`);

    const isObject = mappingField(property, 'properties') !== undefined;
    const items = resolveOpenApiRef(reading, field(property, 'items'), `${path}[]`);
    if ((isObject || hasFields(items)) && depth + 1 > maxDepth) {
      reading.gap(`Nested schema under --${path} (${location}) truncated at depth ${maxDepth}`);
    } else {
      if (isObject) this.collect(property, path, depth + 1);
      if (hasFields(items)) this.collect(items, `${path}[]`, depth + 1);
    }

    const values = mappingField(property, 'additionalProperties');
    if (values) {
      const key = `${path}.<key>`;
      const value = resolveOpenApiRef(reading, values, key);
      this.#write(`  --${key} (${location} map value, ${formatSchemaDescriptor(reading, value, key)})`);
    }
  }

  #addItems(unresolved: unknown, path: string, depth: number): void {
    const { reading, location, maxDepth } = this;
    const itemPath = `${path || 'body'}[]`;
    const label = `${path || location}[]`;
    const items = resolveOpenApiRef(reading, unresolved, label);
    this.#write(`  --${itemPath} (${location}, ${formatSchemaDescriptor(reading, items, label)})`);
    if (!hasFields(items)) return;
    if (depth + 1 > maxDepth)
      reading.gap(`Nested array item schema under --${itemPath} truncated at depth ${maxDepth}`);
    else this.collect(items, itemPath, depth + 1);
  }

  #write(line: string): void {
    this.lines.push(this.reading.line(line));
  }
}

const hasFields = (schema: unknown): boolean =>
  mappingField(schema, 'properties') !== undefined || compositions.some((keyword) => listField(schema, keyword));

function partTitle(part: unknown, number: number): string {
  const title = textField(part, 'title') || textField(part, 'description') || textField(part, 'type');
  return collapse(title || `branch ${number}`);
}

/** What follows the type of a field. */
export function describe(...owners: readonly unknown[]): string {
  const description = owners.map((owner) => collapse(textField(owner, 'description') ?? '').trim()).find(Boolean);
  return description ? `  ${description}` : '';
}
