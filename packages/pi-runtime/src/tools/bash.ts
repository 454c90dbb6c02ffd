import type { Tool, ToolResult } from '../types.js';
import { builtinTool } from './builtin.js';
import { OutputTail } from './output-tail.js';
import { type BashOperations, powerShell, processOperations } from './processes.js';

const RULES =
  'Shows the last 2000 lines or 50 KB of the output. A command is stopped after 300 seconds unless timeout says otherwise, and what it leaves running ends with the call.';

export const createBashToolDefinition = (
  cwd: string,
  { operations = processOperations() }: { operations?: BashOperations } = {},
): Tool =>
  shellTool(cwd, operations, {
    name: 'bash',
    description: `Run a Bash command in the working folder. Each call is a new shell without input: pass what a program would ask for, and chain with && what belongs together. ${RULES}`,
  });

/** For Windows. */
export const createPowerShellToolDefinition = (
  cwd: string,
  { operations = processOperations(process.env, powerShell) }: { operations?: BashOperations } = {},
): Tool =>
  shellTool(cwd, operations, {
    name: 'powershell',
    description: `Run a PowerShell command in the working folder. Each call is a new shell without input. ${RULES}`,
  });

function shellTool(cwd: string, operations: BashOperations, about: Pick<Tool, 'name' | 'description'>): Tool {
  return builtinTool({
    ...about,
    label: 'Run command',
    parameters: {
      type: 'object',
      properties: {
        command: { type: 'string', description: 'The command line.' },
        timeout: { type: 'number', description: 'Seconds after which the command is stopped.' },
      },
      required: ['command'],
      additionalProperties: false,
    },
    async run({ command, timeout }, signal): Promise<ToolResult> {
      const output = new OutputTail();
      const { exitCode, timedOutAfter } = await operations.exec(command, cwd, { signal, timeout, onData: output.add });
      const { text, cutFrom } = output.result();

      const parts = [text.trimEnd() || '[No output.]'];
      if (cutFrom !== undefined) {
        parts.unshift(`[The end of ${cutFrom} bytes of output. To see the rest, write it to a file and read that.]`);
      }
      if (timedOutAfter !== undefined) parts.push(`[The command was stopped after ${timedOutAfter} seconds.]`);
      else if (exitCode !== 0) parts.push(`[Exit code ${exitCode ?? 'unknown'}.]`);
      return {
        content: [{ type: 'text', text: parts.join('\n\n') }],
        details:
          timedOutAfter === undefined
            ? { exitCode }
            : { error: { code: 'BASH_TIMEOUT', timeoutSeconds: timedOutAfter } },
        isError: exitCode !== 0,
        structuredContent: { output: text, exit_code: exitCode ?? null },
      };
    },
  });
}
