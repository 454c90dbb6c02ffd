import { ASSISTANT_ID } from '../contracts/agents/assistant.js';
import { parseObject, readStandardInput } from './input.js';
import { ArgumentError, readOptions } from './options.js';
import type { Command, Request } from './request.js';

interface ShortCommand {
  readonly options: readonly string[];
  /** The one argument beside the options; without it there is none. */
  readonly takes?: 'input' | 'operation';
}

/** Common operations, called by words and options instead of JSON. */
const shortCommands: ReadonlyMap<string, ShortCommand> = new Map([
  ['capabilities.list', { options: ['--group'] }],
  ['operations.describe', { options: ['--section'], takes: 'operation' }],
  ['output.write', { options: ['--idempotency-key'], takes: 'input' }],
  ['output.read', { options: ['--path', '--cursor'] }],
  ['output.list', { options: ['--directory', '--cursor', '--agent-id'] }],
  ['settings.get', { options: [] }],
  ['settings.update', { options: [], takes: 'input' }],
  ['app.status', { options: [] }],
  ['vopra.auth.status', { options: [] }],
  ['vopra.auth.logout', { options: [] }],
  ['vopra.auth.login', { options: ['--root-url', '--user'] }],
  ['provider.status', { options: [] }],
  ['provider.models', { options: ['--provider', '--query', '--cursor', '--limit'] }],
  ['provider.configure', { options: ['--tier'], takes: 'input' }],
  ['provider.check', { options: ['--tier', '--idempotency-key'] }],
  [
    'execution.start',
    {
      options: [
        '--prompt',
        '--target',
        '--intent',
        '--expected-session-id',
        '--name',
        '--kind',
        '--tier',
        '--idempotency-key',
      ],
    },
  ],
  ['execution.status', { options: ['--id'] }],
  ['execution.cancel', { options: ['--id'] }],
  ['execution.output', { options: ['--id', '--cursor'] }],
] satisfies [string, ShortCommand][]);

/** The input field that an option fills, where it is not the option's own name. */
const fields: Readonly<Record<string, string>> = {
  '--id': 'executionId',
  '--expected-session-id': 'expectedSessionId',
  '--agent-id': 'agentId',
  '--root-url': 'rootUrl',
  '--user': 'account',
};

export function shortCommand(args: readonly string[]): Command {
  const [group] = args;
  const words = group === 'vopra' ? 3 : 2;
  if (args.length < words) {
    const operation = 'capabilities.list';
    return { operation, request: () => ({ operation, input: { group } }) };
  }
  const operation = args.slice(0, words).join('.');
  return { operation, request: () => shortRequest(operation, args.slice(words)) };
}

async function shortRequest(operation: string, args: readonly string[]): Promise<Request> {
  const command = shortCommands.get(operation);
  if (!command) throw new ArgumentError('Unknown command. Read voprascli --help, or use call <operation>.');
  const { positional, values } = readOptions(args, command.options);
  if (positional.length !== (command.takes ? 1 : 0)) {
    throw new ArgumentError('Unexpected or missing positional arguments.');
  }
  const [argument = ''] = positional;
  const input = command.takes === 'input' ? parseObject(argument) : {};
  for (const [option, value] of values) {
    if (option === '--idempotency-key') continue;
    const field = fields[option] ?? option.slice('--'.length);
    if (Object.hasOwn(input, field)) throw new ArgumentError(`Field supplied twice: ${field}`);
    input[field] = option === '--limit' ? Number(value) : value;
  }
  if (command.takes === 'operation') input.operation = argument;
  if (operation === 'vopra.auth.login') input.password = (await readStandardInput()).replace(/\r?\n$/, '');
  return {
    operation,
    input: operation === 'execution.start' ? startInput(input) : input,
    idempotencyKey: values.get('--idempotency-key'),
  };
}

/** The options name the parts of the target; what is not given, or empty, is left to the application. */
function startInput({ prompt, target, name, kind, ...rest }: Record<string, unknown>): Record<string, unknown> {
  const id = target || ASSISTANT_ID;
  const given = Object.entries(rest).filter(([, value]) => value);
  return { prompt, target: { id, name: name || id, kind: kind || 'ask' }, ...Object.fromEntries(given) };
}
