import { type Envelope, failure } from '../contracts/failure.js';
import { dataDirectory, socketPaths } from '../contracts/paths.js';
import { commandOf } from './command.js';
import { ArgumentError } from './options.js';
import type { Request } from './request.js';
import { livingSocket, send } from './send.js';

const unreadable =
  "Invalid CLI arguments or unreadable input. Consult this operation's server help; use JSON stdin/file input for the full API contract.";

async function answer(args: readonly string[]): Promise<Envelope> {
  const command = commandOf(args);
  let request: Request;
  try {
    request = await command.request();
  } catch (error) {
    const detail = error instanceof ArgumentError ? error.message : unreadable;
    return failure('INVALID_REQUEST', command.operation, ['arguments'], detail);
  }
  return send(await livingSocket(socketPaths(dataDirectory())), request);
}

// Not awaited at the top level, since `require` could not load the program then, and it is quicker than `import`.
void answer(process.argv.slice(2)).then((envelope) => {
  console.log(JSON.stringify(envelope));
  process.exitCode = envelope.ok ? 0 : 1;
});
