import { callCommand } from './call.js';
import { asksForHelp, helpCommand } from './help.js';
import type { Command } from './request.js';
import { shortCommand } from './short-command.js';

export function commandOf(args: readonly string[]): Command {
  if (asksForHelp(args)) return helpCommand(args);
  return args[0] === 'call' ? callCommand(args.slice(1)) : shortCommand(args);
}
