import { expect, it } from 'vitest';
import { commandOf } from './command.js';

/** Splits at blanks; an argument in single quotes may hold some. */
const read = (line: string) =>
  commandOf([...line.matchAll(/'([^']*)'|(\S+)/g)].map(([, quoted, word]) => quoted ?? word ?? ''));

it.each([
  ['', { operation: 'capabilities.list' }],
  ['--help', { operation: 'capabilities.list' }],
  ['help', { operation: 'capabilities.list' }],
  ['agents', { operation: 'capabilities.list', input: { group: 'agents' } }],
  ['help agents', { operation: 'capabilities.list', input: { group: 'agents' } }],
  ['help vopra auth', { operation: 'capabilities.list', input: { group: 'vopra' } }],
  ['vopra auth', { operation: 'capabilities.list', input: { group: 'vopra' } }],
  ['agents create --help --whatever', { operation: 'operations.describe', input: { operation: 'agents.create' } }],
  ['agents.create -h', { operation: 'operations.describe', input: { operation: 'agents.create' } }],
  ['call agents.create --help', { operation: 'operations.describe', input: { operation: 'agents.create' } }],
  ['call agents.list', { operation: 'agents.list', input: {} }],
  [
    `call agents.create '{"name":"A b"}' --idempotency-key k1`,
    { operation: 'agents.create', input: { name: 'A b' }, idempotencyKey: 'k1' },
  ],
  ['output list --agent-id X --cursor 2', { operation: 'output.list', input: { agentId: 'X', cursor: '2' } }],
  ['provider models --limit 5', { operation: 'provider.models', input: { limit: 5 } }],
  [
    `provider configure '{"model":"m"}' --tier low`,
    { operation: 'provider.configure', input: { model: 'm', tier: 'low' } },
  ],
  [
    `output write '{"path":"a"}' --idempotency-key k`,
    { operation: 'output.write', input: { path: 'a' }, idempotencyKey: 'k' },
  ],
  [
    'operations describe app.status --section input',
    { operation: 'operations.describe', input: { section: 'input', operation: 'app.status' } },
  ],
  [
    'execution start --prompt Hello',
    {
      operation: 'execution.start',
      input: { prompt: 'Hello', target: { id: 'dar-idovad', name: 'dar-idovad', kind: 'ask' } },
    },
  ],
  [
    `execution start --prompt Hello --target a1 --name Lab --kind agent --tier low --intent '' --expected-session-id s`,
    {
      operation: 'execution.start',
      input: { prompt: 'Hello', target: { id: 'a1', name: 'Lab', kind: 'agent' }, tier: 'low', expectedSessionId: 's' },
    },
  ],
])('reads «%s»', async (line, request) => {
  expect(JSON.parse(JSON.stringify(await read(line).request()))).toEqual(request);
});

const tooManySources = 'Use call <operation> with one JSON input source.';
const secretArgument = 'Read sign-in JSON from --stdin or --input-file, not arguments.';
const wrongOption = 'Unknown or repeated option. Consult the operation help.';
const wrongArguments = 'Unexpected or missing positional arguments.';

it.each([
  ['help a b c d', 'capabilities.list', 'Use help with a group or operation path only.'],
  ['--group x --help', 'capabilities.list', 'Use help with a group or operation path only.'],
  ['call', 'request', tooManySources],
  ['call --stdin', 'request', tooManySources],
  ['call agents.list {} {}', 'agents.list', tooManySources],
  ['call agents.list {} --stdin', 'agents.list', tooManySources],
  ['call agents.list --stdin --input-file f', 'agents.list', tooManySources],
  ['call agents.list --stdin --stdin', 'agents.list', wrongOption],
  ['call agents.list --tier low', 'agents.list', wrongOption],
  ['call agents.list []', 'agents.list', 'Input must be a JSON object.'],
  ['call agents.list null', 'agents.list', 'Input must be a JSON object.'],
  ['call agents.list --input-file', 'agents.list', 'Missing value: --input-file'],
  ...[
    ...['provider.key.save', 'provider.auth.submit', 'desktop.unlock', 'desktop.password'],
    ...['connections.credential.save', 'vopra.auth.login'],
  ].map((operation) => [`call ${operation} {}`, operation, secretArgument]),
  ['agents list', 'agents.list', 'Unknown command. Read voprascli --help, or use call <operation>.'],
  ['settings update', 'settings.update', wrongArguments],
  ['settings get now', 'settings.get', wrongArguments],
  ['operations describe', 'operations.describe', wrongArguments],
  ['execution start --prompt --tier low', 'execution.start', 'Missing value: --prompt'],
  [`provider configure '{"tier":"low"}' --tier high`, 'provider.configure', 'Field supplied twice: tier'],
])('refuses «%s»', async (line, operation, detail) => {
  const command = read(line ?? '');
  expect(command.operation).toBe(operation);
  await expect((async () => command.request())()).rejects.toThrow(new Error(detail));
});
