import type { ToolResult } from '@ulmira/pi-runtime';

interface Guidance {
  readonly exitCodes: readonly number[];
  /** A line of the shell's own. */
  readonly complaint: RegExp;
  readonly text: string;
}

/** The first that applies is given. */
const guidances: readonly Guidance[] = [
  {
    exitCodes: [127],
    complaint: /bash: .*: command not found$/m,
    text: "The named command is unavailable in this Agent's execution environment. It may be uninstalled or absent from the Agent's PATH; login-shell configuration is not inherited. Ask the user to install the named program or correct its executable path. Verify availability in this same environment before retrying.",
  },
  {
    exitCodes: [126, 127],
    complaint: /bash: .*: (No such file or directory$|.*(bad interpreter|cannot execute: required file not found))/m,
    text: "The reported executable path, or its required interpreter, could not be found. Ask the user to correct the path or install the missing program/interpreter. Verify the path and interpreter in this Agent's environment before retrying.",
  },
  {
    exitCodes: [126],
    complaint: /bash: .*: (Permission denied|Operation not permitted)$/m,
    text: "The reported program could not be executed because access was denied. This is not evidence that the program is uninstalled. Ask the user to check executable permission and the Agent's allowed paths; do not bypass the sandbox or grant permissions automatically. Retry after the access issue is resolved.",
  },
];

const MANNERS =
  "Explain the reported program/path and which requested step could not complete in the user's language. Earlier steps may already have run; do not claim the whole command had no effects. Do not install software automatically or invent an installation command.";

/** Tells the model what to do about a program that could not be run. */
export function withSetupGuidance(result: ToolResult): ToolResult {
  const { output = '', exit_code: exitCode } = (result.structuredContent ?? {}) as Partial<
    Record<'output' | 'exit_code', unknown>
  >;
  const fitting = guidances.find(
    ({ exitCodes, complaint }) => exitCodes.includes(Number(exitCode)) && complaint.test(String(output)),
  );
  if (!result.isError || !fitting) return result;
  const text = `Runtime setup guidance: ${fitting.text} ${MANNERS}`;
  return { ...result, content: [...result.content, { type: 'text', text }] };
}
