import { isRecord } from '../../../contracts/json.js';
import { findQuoteInSource } from '../citation.js';
import type { SourceCitation } from '../nav-document.js';
import { collapse, field, listField, type Mapping, mappingField, plain, textField } from './fields.js';
import type { ApiOperation } from './operations.js';
import { type OpenApiReading, resolveOpenApiRef } from './references.js';
import { formatSchemaDescriptor } from './schema-descriptor.js';
import { collectSchemaFieldLines, describe } from './schema-fields.js';

const REQUEST_DEPTH = 4;
const RESPONSE_DEPTH = 2;

export interface OperationPage {
  readonly text: string;
  readonly citation: SourceCitation;
}

/** All that the description says of an operation, with a note of what was left out. */
export function operationPage(reading: OpenApiReading, source: string, api: ApiOperation): OperationPage {
  const { method, path, id, summary, operation } = api;
  reading.gaps = [];
  const section = (title: string, lines: readonly string[]) => (lines.length > 0 ? ['', title, ...lines] : []);
  const description = textField(operation, 'description')?.trim();
  const parameters = [...parameterLines(reading, api), ...bodyLines(reading, api)];
  const responses = responseLines(reading, api);

  const candidates = [textField(operation, 'operationId'), textField(operation, 'summary'), path];
  const citation = findQuoteInSource(source, candidates);
  const lines = [
    summary,
    ...section('ENDPOINT', [`  ${method} ${path}`, `  Operation: ${id}`]),
    ...section('SECURITY', securityLines(reading, operation)),
    ...section('DESCRIPTION', description ? [`  ${description}`] : []),
    ...section('PARAMETERS', parameters),
    ...section('RESPONSES', responses),
    ...section('SOURCE CITATION & COVERAGE', [
      sourceLine(citation.start, Math.min(source.length, citation.start + 600)),
      ...coverageLines(reading.gaps),
    ]),
  ];
  return { text: lines.join('\n'), citation };
}

const sourceLine = (start: number, end: number) =>
  `  Raw source offset: characters ${start}–${end} (read raw spec with connectors.documentation.read using sourceId and offset: ${start}).`;

const coverageLines = (gaps: readonly string[]): string[] =>
  gaps.length > 0
    ? ['  Omitted / unexpanded schema constructs:', ...gaps.map((gap) => `  - ${gap}`)]
    : [
        '  Schema constraints (types, required, default, enum, bounds, and nested fields up to depth 4) are expanded above.',
      ];

function parameterLines(reading: OpenApiReading, { pathItem, operation, id }: ApiOperation): string[] {
  const all = [pathItem, operation].flatMap((owner) => listField(owner, 'parameters') ?? []);
  return all.flatMap((unresolved) => {
    const parameter = resolveOpenApiRef(reading, unresolved, `parameter in ${id}`);
    const name = textField(parameter, 'name');
    if (name === undefined) return [];
    const schema = field(parameter, 'schema');
    const location = textField(parameter, 'in') ?? 'query';
    if (location === 'body' && schema !== undefined) {
      return collectSchemaFieldLines(reading, schema, 'body', REQUEST_DEPTH); // Swagger 2 has no other place for a body
    }
    const label = `parameter ${name}`;
    const value = schema === undefined ? parameter : resolveOpenApiRef(reading, schema, label);
    const required = field(parameter, 'required') === true ? ', required' : '';
    const type = formatSchemaDescriptor(reading, value, label);
    return [reading.line(`  --${name} (${location}, ${type}${required})${describe(parameter, value)}`)];
  });
}

function bodyLines(reading: OpenApiReading, { operation, id }: ApiOperation): string[] {
  const body = resolveOpenApiRef(reading, field(operation, 'requestBody'), `${id}.requestBody`);
  const media = Object.entries(mappingField(body, 'content') ?? {});
  const reference = textField(body, '$ref');
  if (media.length === 0 && reference !== undefined) reading.gap(`Unexpanded requestBody reference: ${reference}`);
  return media.flatMap(([type, content]) => {
    const schema = field(content, 'schema');
    if (schema === undefined) {
      reading.gap(`Request body media type ${type} on ${id} has no schema object`);
      return [];
    }
    const location = media.length === 1 && type === 'application/json' ? 'body' : `body:${type}`;
    return collectSchemaFieldLines(reading, schema, location, REQUEST_DEPTH);
  });
}

function securityLines(reading: OpenApiReading, operation: Mapping): string[] {
  const { specification } = reading;
  const schemes =
    mappingField(mappingField(specification, 'components'), 'securitySchemes') ??
    mappingField(specification, 'securityDefinitions');
  const requirements = listField(operation, 'security') ?? listField(specification, 'security') ?? [];
  return requirements.filter(isRecord).flatMap((requirement) =>
    Object.entries(requirement).map(([name, scopes]) => {
      const asked = Array.isArray(scopes) && scopes.length > 0 ? ` [scopes: ${scopes.map(plain).join(', ')}]` : '';
      const scheme = resolveOpenApiRef(reading, field(schemes, name), `security ${name}`);
      return reading.line(`  ${name} (${schemeText(scheme)})${asked}`);
    }),
  );
}

function schemeText(scheme: unknown): string {
  if (!isRecord(scheme)) return 'undeclared scheme';
  const [kind, way, place, name] = ['type', 'scheme', 'in', 'name'].map((key) => textField(scheme, key) ?? '');
  return `${kind}${way && `/${way}`}${place && ` in ${place} (${name})`}`;
}

function responseLines(reading: OpenApiReading, { operation, id }: ApiOperation): string[] {
  const responses = mappingField(operation, 'responses');
  if (!responses) reading.gap(`Operation ${id} declares no responses object`);
  return Object.entries(responses ?? {}).flatMap(([status, unresolved]) => {
    const label = `${id}.responses.${status}`;
    const response = resolveOpenApiRef(reading, unresolved, label);
    const content = mappingField(response, 'content') ?? {};
    const media = field(content, 'application/json') ?? Object.values(content)[0];
    const schema = resolveOpenApiRef(reading, field(media, 'schema') ?? field(response, 'schema'), `${label}.schema`);
    const description = collapse(textField(response, 'description') ?? '');
    const line = reading.line(`  HTTP ${status}: ${description}${fieldNames(reading, schema, label)}`);
    if (schema === undefined) return [line];
    return [line, ...collectSchemaFieldLines(reading, schema, `response:${status}`, RESPONSE_DEPTH)];
  });
}

function fieldNames(reading: OpenApiReading, schema: unknown, label: string): string {
  const listed = () => resolveOpenApiRef(reading, field(schema, 'items'), `${label}.schema[]`);
  const names = Object.keys(mappingField(schema, 'properties') ?? mappingField(listed(), 'properties') ?? {});
  return names.length > 0 ? ` [fields: ${names.slice(0, 12).join(', ')}]` : '';
}
