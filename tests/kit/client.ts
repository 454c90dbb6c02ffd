import { execFile } from 'node:child_process';
import type { Envelope } from '../../src/contracts/failure.js';
import { program } from './application.js';

export interface ClientResult {
  envelope: Envelope;
  exitCode: number;
  errors: string;
}

/** Runs the command-line client as a shell would. Standard input is what is given, and empty without it. */
export function runClient(
  args: readonly string[],
  { variables, input = '' }: { variables: Record<string, string>; input?: string },
): Promise<ClientResult> {
  return new Promise((resolve, reject) => {
    const client = execFile(program('ruruvevev'), [...args], { env: variables }, (error, output, errors) => {
      const lines = output.split('\n');
      if (lines.length !== 2 || lines[1] !== '') return reject(new Error(`Not one line: ${output}${errors}`));
      resolve({ envelope: JSON.parse(output), exitCode: Number(error?.code ?? 0), errors });
    });
    client.stdin?.on('error', () => {}); // not every command reads it
    client.stdin?.end(input);
  });
}
