import { runProgram } from '../../kernel/run-program.js';

const START_MS = 15_000;

/** What a sign-in needs of the user's computer. Each gives whether it has done anything: only macOS has these helpers. */
export interface Computer {
  /** Runs a command in a terminal, where the user answers it. */
  runInTerminal(command: string): Promise<boolean>;
  openPage(address: string): Promise<boolean>;
}

export const thisComputer: Computer = {
  runInTerminal: (command) => start('/usr/bin/osascript', terminalScript(command)),
  openPage: (address) => start('/usr/bin/open', [address]),
};

export const terminalScript = (command: string): string[] => [
  '-e',
  `tell application "Terminal" to do script "${command.replace(/[\\"]/g, '\\$&')}"`,
  '-e',
  'tell application "Terminal" to activate',
];

async function start(program: string, args: readonly string[]): Promise<boolean> {
  if (process.platform !== 'darwin') return false;
  await runProgram(program, { args, env: process.env, timeoutMs: START_MS, maxBytes: 65_536 }).catch(() => {}); // the user sees it
  return true;
}
