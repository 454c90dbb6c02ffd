import { relative, resolve, sep } from 'node:path';
import type { Tool } from '@ulmira/pi-runtime';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { isInside } from '../kernel/canonical-path.js';
import type { KnownAddresses } from './known-addresses.js';

type Arguments = Record<string, unknown>;

/** The application's own tools, by which the run learns what it may open, or opens it. */
export const watchedTools = (tools: readonly Tool[], context: AgentContext, addresses: KnownAddresses): Tool[] =>
  tools.map((tool) => {
    if (tool.name === 'read') return addresses.watched(tool, (args) => isGiven(context, args));
    if (tool.name === 'write' || tool.name === 'edit')
      return addresses.withholding(tool, (args) => isOwnText(context, args));
    return tool.name === 'ruruvevev' ? addresses.checked(tool, fetches) : addresses.watched(tool);
  });

/** Whether a file was given by the user, and no agent can have written it. */
function isGiven(context: AgentContext, { path }: Arguments): boolean {
  const { cwd, inputs, sharedPiPackages = [], sharedOutputDirectory: outputs } = context;
  const file = resolve(cwd, String(path));
  const isWritable = isInside(cwd, file) || (outputs !== undefined && isInside(outputs, file));
  return !isWritable && [...inputs, ...sharedPiPackages].some((input) => isInside(resolve(cwd, input), file));
}

/** Whether the agent would change what it goes by in its next runs, or the messages that it offers to the user. */
function isOwnText({ cwd }: AgentContext, { path }: Arguments): boolean {
  const [top = ''] = relative(cwd, resolve(cwd, String(path))).split(sep);
  return ['agents.md', 'skills', 'scripts', 'help'].includes(top.toLowerCase());
}

/** Of all operations, only these have something fetched from an address that the agent names. */
const fetches = ({ operation }: Arguments): boolean =>
  operation === 'skills.library.import' || operation === 'vopra.cli.run';
