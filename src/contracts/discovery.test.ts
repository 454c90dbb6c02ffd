/*
 * Checks the directory and the descriptions against two registries. With the full one, each
 * operation must give descriptions that fit the response limit and JSON examples that its own
 * input schema accepts. With a small one, exact lists of groups, operations and error codes are
 * compared. The last case holds a real failure against the published error schema.
 */
import { expect, test } from 'vitest';
import {
  CapabilityDirectorySchema,
  capabilityDirectory,
  describeOperation,
  discovery,
  OperationDescriptionSchema,
  OperationErrorSchema,
} from './discovery.js';
import { failure } from './failure.js';
import { registry as all } from './families.js';
import { MAX_JSON_BYTES } from './limits.js';
import { createRegistry } from './registry.js';
import { jsonBytes } from './request.js';
import { settings } from './settings/settings.js';
import { app } from './status.js';

/**
 * With three families the expected results can be written out in full, and an id such as
 * `agents.list` is known without being offered.
 */
const small = createRegistry([discovery, settings, app]);
const sections = ['summary', 'input', 'output', 'errors', 'examples'] as const;

test.each([...all.operations])('%s can be described, section by section', (operation) => {
  for (const section of sections) {
    const data = describeOperation(all, { operation, section });
    expect(OperationDescriptionSchema.safeParse(data).error).toBeUndefined();
    // The limit is measured with the envelope around the data, since that adds to the size too;
    // `section` labels a failing assertion.
    expect(jsonBytes({ ok: true, data }), section).toBeLessThanOrEqual(MAX_JSON_BYTES);
  }
});

test.each([...all.operations])('the examples of %s are accepted', (_, { examples, input }) => {
  for (const example of examples) {
    // Takes the JSON from the first `'{` to the last `}'` of an example. One without it, such as
    // `ruruvevev --help`, is skipped.
    const [, json] = /'(\{.*\})'/.exec(example) ?? [];
    if (!json) continue;
    // Placeholders such as `<agent-id>`, `AGENT_ID` or `AGENT_UUID` become a well-formed UUID, so
    // that fields expecting one can parse.
    const filled = json.replace(/<[\w -]+>|[A-Z_]+_(UU)?ID/g, '00000000-0000-4000-8000-000000000001');
    expect(input.safeParse(JSON.parse(filled)).error, example).toBeUndefined();
  }
});

test('a directory lists the first sentences of one group, or the groups alone', () => {
  const { operations, ...groups } = capabilityDirectory(small, { group: 'settings' });
  expect(operations).toEqual({
    'settings.get': { summary: 'Inspect committed application settings.', mutation: false },
    'settings.update': { summary: 'Validate and save a settings patch.', mutation: true },
  });
  // `groups` is the directory without its operations, which must still be valid because that field
  // is optional.
  expect(CapabilityDirectorySchema.safeParse(groups).success).toBe(true);
  // Without a group the directory loses `operations`, and only the hint in `next` changes.
  expect(capabilityDirectory(small, {})).toEqual({
    ...groups,
    next: 'ruruvevev capabilities list --group <group>',
  });
  // One family can bring several groups: `discovery` accounts for both `capabilities` and
  // `operations`.
  expect(groups.groups).toEqual(['capabilities', 'operations', 'settings', 'app']);
});

test('a group of the catalogue may be asked for before it has operations; other words may not', () => {
  const { input } = discovery['capabilities.list'];
  // `agents` is a group of the catalogue with nothing in this registry, so the list is empty
  // instead of an error.
  expect(capabilityDirectory(small, input.parse({ group: 'agents' })).operations).toEqual({});
  expect(input.safeParse({ group: 'agent' }).success).toBe(false);
});

test('a description names every code once, in the order in which to expect them', () => {
  const errors = (operation: 'app.status' | 'settings.update') =>
    Object.keys(describeOperation(small, { operation, section: 'errors' }).errors ?? {});
  expect(errors('app.status')).toEqual(['INVALID_REQUEST', 'APP_UNAVAILABLE', 'INTERNAL_ERROR']);
  // The operation's own codes stand between the common ones: a bad request is met first, an
  // unavailable application or an internal error last.
  expect(errors('settings.update')).toEqual([
    'INVALID_REQUEST',
    'SAVE_FAILED',
    'OUTPUT_PATH_INVALID',
    'APP_UNAVAILABLE',
    'INTERNAL_ERROR',
  ]);
});

test('an input is described as callers may send it, a reply as it arrives', () => {
  const describe = discovery['operations.describe'].input;
  const { inputSchema } = describeOperation(small, { operation: 'operations.describe', section: 'input' });
  // `section` has a default, so callers may leave it out and it is not among the required fields.
  expect(inputSchema).toMatchObject({ required: ['operation'], additionalProperties: false });
  const { schema } = describeOperation(small, { operation: 'settings.get', section: 'output' });
  expect(schema).toMatchObject({ required: expect.arrayContaining(['brandName', 'workspaceName', 'kivo']) });
  expect(describe.parse({ operation: 'app.status' }).section).toBe('summary');
  expect(describe.safeParse({ operation: 'app.status', section: 'Input' }).success).toBe(false);
});

test('what this application does not offer is not described', () => {
  // The id is valid, so the refusal comes from the lookup in the registry and not from the input
  // schema.
  expect(() => describeOperation(small, { operation: 'agents.list', section: 'summary' })).toThrow(
    expect.objectContaining({ code: 'APP_UNAVAILABLE' }),
  );
});

test('the published schema of a failure is that of the failures that are sent', () => {
  const { error } = failure('EXECUTION_BUSY', 'execution.start', ['target.id'], 'Wait.');
  // The schema is strict, so a field that `failure` adds without publishing it fails here as well.
  expect(OperationErrorSchema.parse(error)).toEqual(error);
});
