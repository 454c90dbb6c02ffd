import { expect, test } from 'vitest';
import { CreationStartSchema } from './creations.js';
import { type DefinitionRecord, TransportDefinitionSchema } from './transport-definition.js';

type Operation = DefinitionRecord['operations'][number];

const whoAmI: Operation = {
  id: 'whoami',
  description: 'Who is signed in',
  access: 'read',
  parameters: [],
  method: 'GET',
  path: '/me',
  response: { format: 'json', fields: [{ path: 'id', type: 'string', required: true }] },
};
const title = { name: 'title', type: 'string', required: true, description: '' } as const;
const readItem: Operation = { ...whoAmI, id: 'item', parameters: [{ ...title, name: 'id' }], path: '/items/{{id}}' };
const addItem: Operation = {
  ...whoAmI,
  id: 'add',
  access: 'write',
  parameters: [title],
  method: 'POST',
  path: '/items',
  body: { title: '{{title}}' },
  verify: { operation: 'item', parameters: { id: '{{result.id}}' }, equals: { title: '{{title}}' } },
};
const api: DefinitionRecord = {
  id: 'tracker',
  label: 'Tracker',
  transport: 'api',
  baseUrl: 'https://tracker.test/api',
  auth: { kind: 'bearer', instructions: 'Create a token.', probe: 'whoami', identityPath: 'id' },
  operations: [whoAmI, readItem, addItem],
};
const { method: _method, path: _path, ...command } = whoAmI;
const cli: DefinitionRecord = {
  id: 'tool',
  label: 'Tool',
  transport: 'cli',
  executable: '/opt/my-sh',
  auth: { kind: 'none', instructions: '' },
  operations: [{ ...command, argv: ['--json'] }],
};

const messagesOf = (definition: unknown) =>
  TransportDefinitionSchema.safeParse(definition).error?.issues.map(({ message }) => message) ?? [];

test('a sound definition keeps its fields in their order', () => {
  expect(messagesOf(api)).toEqual([]);
  const { operations, ...fields } = cli;
  const parsed = TransportDefinitionSchema.parse({ operations, ...fields });
  expect(Object.keys(parsed)).toEqual(['id', 'label', 'transport', 'executable', 'auth', 'operations']);
});

const SHELL = 'Use a CLI executable, not a command shell';
const ADDRESS = 'Use HTTPS, or local HTTP, without URL credentials/query/fragment';
const codeOf = (...argv: string[]) => ({
  ...{ argv, parameters: [{ name: 'code', type: 'string', required: true, description: '' }] },
});
const withAdd = (change: Partial<Operation>) => ({ ...api, operations: [whoAmI, readItem, { ...addItem, ...change }] });

test.each<[unknown, string[]]>([
  [{ ...cli, executable: '/bin/bash' }, [SHELL]],
  [{ ...cli, executable: 'C:\\Tools\\PWSH.EXE' }, [SHELL]],
  [{ ...cli, executable: 'bashful' }, []],
  [{ ...cli, executable: 'python3.12', operations: [{ ...command, ...codeOf('-c', '{{code}}') }] }, [SHELL]],
  [{ ...cli, executable: 'python3.12', operations: [{ ...command, ...codeOf('/opt/a.py', '{{code}}') }] }, []],
  [{ ...api, baseUrl: 'http://[::1]:8080/' }, []],
  [{ ...api, baseUrl: 'http://tracker.test/' }, [ADDRESS]],
  [{ ...api, baseUrl: 'https://me:word@tracker.test/' }, [ADDRESS]],
  [
    { ...api, auth: { ...api.auth, command: ['login'] }, executable: 'curl' },
    [
      'Auth command belongs to CLI authentication; API uses its declared authentication method',
      'API requires a base URL and API authentication',
    ],
  ],
  [
    { ...cli, auth: { kind: 'env', instructions: '', key: 'node_options' } },
    [
      'Authentication must not override executable/runtime configuration',
      'Authenticated definitions require a read-only identity probe',
    ],
  ],
  [
    { ...api, auth: { ...api.auth, probe: 'item' } },
    ['Identity probe must be a read without required task parameters'],
  ],
  [
    withAdd({ parameters: [{ ...title, required: false }] }),
    Array(2).fill('add: template parameter must be declared and required: title'),
  ],
  [withAdd({ path: '/{{result.id}}' }), ['add: template parameter must be declared and required: result.id']],
  [
    withAdd({ response: { format: 'json', fields: [{ path: 'id', type: 'object', required: true }] } }),
    ['add: verification result field must be declared as a required scalar: id'],
  ],
  [withAdd({ verify: undefined }), ['Writes require a read-back verification operation and expected values']],
  [
    withAdd({ verify: { operation: 'item', parameters: {}, equals: {} } }),
    [
      'add: verification parameters must match the read operation',
      'Verification must reference a declared read operation with postconditions',
    ],
  ],
  [withAdd({ path: '//elsewhere.test' }), ['Use a relative API path without traversal']],
  [{ ...api, operations: [whoAmI, { ...readItem, method: 'POST' }] }, ['Read APIs use GET without a body']],
  [{ ...cli, operations: [whoAmI] }, ['Operation must match transport']],
])('a definition is told all that is wrong with it: %#', (definition, messages) => {
  expect(messagesOf(definition)).toEqual(messages);
});

test('the source that a user names follows the same rules', () => {
  const request = { id: '00000000-0000-4000-8000-000000000003', flow: 'fixed' };
  const accepts = (custom: unknown) => CreationStartSchema.safeParse({ ...request, custom }).success;
  const authentication = 'auto';
  expect(accepts({ transport: 'cli', executable: 'gh', authentication })).toBe(true);
  expect(accepts({ transport: 'cli', executable: 'C:\\cmd.exe', authentication })).toBe(false);
  expect(accepts({ transport: 'api', baseUrl: 'http://127.0.0.1:80/', authentication })).toBe(true);
  expect(accepts({ transport: 'api', baseUrl: 'http://tracker.test/', authentication })).toBe(false);
  expect(accepts(undefined)).toBe(false);
});
