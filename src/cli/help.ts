import { ArgumentError } from './options.js';
import type { Command, Request } from './request.js';

const isHelpOption = (argument: string): boolean => argument === '--help' || argument === '-h';

export const asksForHelp = (args: readonly string[]): boolean =>
  args.length === 0 || args[0] === 'help' || args.some(isHelpOption);

export function helpCommand(args: readonly string[]): Command {
  const words = args[0] === 'help' ? args.slice(1) : args.slice(0, Math.max(args.findIndex(isHelpOption), 0));
  const path = words[0] === 'call' ? words.slice(1) : words; // it stands in front of an operation and is none
  return { operation: 'capabilities.list', request: () => helpRequest(path) };
}

function helpRequest(path: readonly string[]): Request {
  if (path.length > 3 || path.some((word) => word.startsWith('--'))) {
    throw new ArgumentError('Use help with a group or operation path only.');
  }
  const [group] = path;
  if (group === undefined) return { operation: 'capabilities.list' };
  const topic = path.join('.');
  const isGroup = !topic.includes('.') || topic === 'vopra.auth';
  return isGroup
    ? { operation: 'capabilities.list', input: { group } }
    : { operation: 'operations.describe', input: { operation: topic } };
}
