import { expect, test } from 'vitest';
import { extractOpenApiDocuments } from './navigation.js';
import { detectOpenApiObject } from './specification.js';

const pagesOf = (text: string): string[] => {
  const specification = detectOpenApiObject(text);
  if (!specification) throw new Error('not detected');
  const chapters = extractOpenApiDocuments(specification, text, { rootId: 'root' });
  return chapters.map(({ content }) => content.replace(/^[\s\S]*? section map\.\n\n/, ''));
};

const shop = `openapi: 3.0.3
info: { title: Shop }
security: [{ key: [] }]
components:
  securitySchemes:
    key: { type: apiKey, in: header, name: X-Key }
    login: { type: http, scheme: bearer }
  parameters:
    id: { name: petId, in: path, required: true, schema: { type: string, pattern: '^p' } }
  schemas:
    a/b: { type: integer, minimum: 0, exclusiveMaximum: true, default: 0 }
    Pet:
      required: [name]
      properties:
        name: { type: string, description: "What to\\n call it" }
        parent: { $ref: '#/components/schemas/Pet' }
        tags: { type: array, items: { type: string, enum: [a, null] } }
        extra: { type: object, additionalProperties: { $ref: other.yaml } }
paths:
  /pets/{petId}:
    parameters: [{ $ref: '#/components/parameters/id' }]
    get:
      tags: [pets]
      summary: Get a pet
      security: [{ login: [read, write], old: [] }]
      parameters: [{ name: count, description: How many, schema: { $ref: '#/components/schemas/a~1b' } }]
      responses:
        '200':
          description: The pet
          content: { application/json: { schema: { type: array, items: { $ref: '#/components/schemas/Pet' } } } }
        '404': { description: None }
    post:
      operationId: feed
      description: "Feeds it.\\n  Slowly."
      requestBody:
        content:
          application/json:
            schema: { oneOf: [{ title: Food, properties: { kind: { const: fish } } }, { type: string }] }
          text/plain: {}
`;

test('a page says all that the description says of an operation, and what it leaves out', () => {
  const [get, post] = pagesOf(shop);
  const start = shop.indexOf('      summary: Get a pet');
  expect(get).toBe(`Get a pet

ENDPOINT
  GET /pets/{petId}
  Operation: GET /pets/{petId}

SECURITY
  login (http/bearer) [scopes: read, write]
  old (undeclared scheme)

PARAMETERS
  --petId (path, string, pattern: ^p, required)
  --count (query, integer, default: 0, minimum: 0, exclusiveMaximum: true)  How many

RESPONSES
  HTTP 200: The pet [fields: name, parent, tags, extra]
  --body[] (response:200, object)
  --body[].name (response:200, string, required)  What to call it
  --body[].parent (response:200, object)
  --body[].parent.name (response:200, string, required)  What to call it
  --body[].parent.parent (response:200, object)
  --body[].parent.tags (response:200, array<string>, items enum: ["a", null] (a|null))
  --body[].parent.extra (response:200, object)
  --body[].parent.extra.<key> (response:200 map value, $ref: other.yaml, any)
  --body[].tags (response:200, array<string>, items enum: ["a", null] (a|null))
  --body[].extra (response:200, object)
  --body[].extra.<key> (response:200 map value, $ref: other.yaml, any)
  HTTP 404: None

SOURCE CITATION & COVERAGE
  Raw source offset: characters ${start}–${start + 600} (read raw spec with connectors.documentation.read using sourceId and offset: ${start}).
  Omitted / unexpanded schema constructs:
  - Nested schema under --body[].parent.parent (response:200) truncated at depth 2
  - External $ref not fetched at body[].parent.extra.<key>: other.yaml
  - External $ref not fetched at body[].parent.extra.<key>: other.yaml
  - External $ref not fetched at body[].extra.<key>: other.yaml
  - External $ref not fetched at body[].extra.<key>: other.yaml`);
  expect(post).toContain(`Feeds it.

ENDPOINT
  POST /pets/{petId}
  Operation: feed

SECURITY
  key (apiKey in header (X-Key))

DESCRIPTION
  Feeds it.
  Slowly.

PARAMETERS
  --petId (path, string, pattern: ^p, required)
  [oneOf #1 for body:application/json: Food]
  --kind (body:application/json, any, const: "fish")
  [oneOf #2 for body:application/json: string]

SOURCE CITATION & COVERAGE
`);
  expect(post).toContain(`
  - Request body media type text/plain on feed has no schema object
  - Operation feed declares no responses object`);
});

test.each([
  ['a chain of seven references', 7, 'Reference resolution depth > 6 truncated at body'],
  ['a chain of six', 6, undefined],
])('follows %s', (_case, length, gap) => {
  const links = Array.from({ length }, (_, index) => [`L${index}`, { $ref: `#/x/L${index + 1}` }]);
  const x = { ...Object.fromEntries(links), [`L${length - 1}`]: { properties: { found: {} } } };
  const schema = { $ref: '#/x/L0' };
  const put = { requestBody: { content: { 'application/json': { schema } } }, responses: {} };
  const [page] = pagesOf(JSON.stringify({ openapi: '3', x, paths: { '/a': { put } } }));
  expect(page).toContain('--found (body, any)');
  expect(page?.match(/ {2}- (.*)/)?.[1]).toBe(gap);
});

test('Swagger 2 sends its body as a parameter, five levels deep', () => {
  const nested = (levels: number): object => (levels ? { properties: { a: nested(levels - 1) } } : {});
  const parameters = [{ in: 'body', name: 'body', schema: nested(6) }];
  const operation = { parameters, responses: { 200: { description: 'Done', schema: nested(1) } } };
  const [page] = pagesOf(JSON.stringify({ swagger: '2.0', paths: { '/{id}/x': { delete: operation } } }));
  expect(page).toContain(
    '  --a.a.a.a.a (body, object)\n\nRESPONSES\n  HTTP 200: Done [fields: a]\n  --a (response:200, any)',
  );
  expect(page).toContain('- Nested schema under --a.a.a.a.a (body) truncated at depth 4');
});
