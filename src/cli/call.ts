import { parseObject, readInputFile, readStandardInput } from './input.js';
import { secrets } from './operations.facts.js';
import { ArgumentError, readOptions } from './options.js';
import type { Command, Request } from './request.js';

/** `call <operation> [<JSON>]`, for every operation there is. */
export function callCommand(args: readonly string[]): Command {
  const [operation] = args;
  if (operation === undefined || operation.startsWith('--')) {
    const request = () => {
      throw new ArgumentError(oneSource);
    };
    return { operation: 'request', request };
  }
  return { operation, request: () => callRequest(operation, args.slice(1)) };
}

const oneSource = 'Use call <operation> with one JSON input source.';

async function callRequest(operation: string, args: readonly string[]): Promise<Request> {
  const { positional, values } = readOptions(args, ['--stdin', '--input-file', '--idempotency-key']);
  const sources = [
    ...positional.map((text) => () => text),
    ...(values.has('--stdin') ? [readStandardInput] : []),
    ...(values.has('--input-file') ? [() => readInputFile(values.get('--input-file') ?? '')] : []),
  ];
  const [read = () => '{}', ...more] = sources;
  if (more.length > 0) throw new ArgumentError(oneSource);
  if (positional.length > 0 && secrets.includes(operation)) {
    // Arguments stay in the shell's history and show in the list of processes.
    throw new ArgumentError('Read sign-in JSON from --stdin or --input-file, not arguments.');
  }
  return { operation, input: parseObject(await read()), idempotencyKey: values.get('--idempotency-key') };
}
