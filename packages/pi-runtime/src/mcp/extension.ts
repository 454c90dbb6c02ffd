import { setTimeout as sleep } from 'node:timers/promises';
import type { ExtensionFactory } from '../extensions/runner.js';
import type { Tool } from '../types.js';
import { type Report, readMcpConfig } from './config.js';
import type { McpServer } from './mcp-server.js';
import { McpServers } from './mcp-servers.js';

/** How long a session waits for its servers. One that needs longer is there for the next session. */
const PATIENCE_MS = 10_000;
/** With more tools or longer descriptions in all, the model sees only those that it searches for. */
const MAX_DESCRIPTIONS = 40_000;
/** OpenAI refuses requests with more than 128, of which the agent has some itself. */
const MAX_TOOLS = 80;

export interface McpOptions {
  /** The project whose ".pi/mcp.json" names the servers. They work in its folder. */
  readonly cwd: string;
  /** All that the servers see of the environment, beside what the file gives them. */
  readonly env: NodeJS.ProcessEnv;
  /** Given to the next session as well, they go on. By default they end with the session. */
  readonly servers?: McpServers;
  readonly report: Report;
  /** Ends the waiting for servers that start. */
  readonly signal?: AbortSignal;
}

/** Brings the tools of a project's MCP servers into a session. It goes on without those that fail. */
export const createMcpExtension = ({ cwd, env, servers, report, signal }: McpOptions): ExtensionFactory =>
  async function mcp(session) {
    const used = servers ?? new McpServers();
    if (!servers) session.on('session_shutdown', () => used.close());
    const chosen = used.choose(await readMcpConfig(cwd, report), { cwd, env });
    const found = await Promise.all(
      chosen.map((server) =>
        toolsInTime(server, signal).catch((error: Error) => {
          report(error.message);
          return [];
        }),
      ),
    );
    const tools = found.flat();
    const size = JSON.stringify(
      tools.map(({ name, description, parameters }) => [name, description, parameters]),
    ).length;
    const isDeferred = size > MAX_DESCRIPTIONS || tools.length > MAX_TOOLS;
    for (const tool of withValidNames(tools)) session.registerTool({ ...tool, isDeferred });
  };

async function toolsInTime(server: McpServer, signal?: AbortSignal): Promise<Tool[]> {
  const over = new AbortController();
  const late = sleep(PATIENCE_MS, undefined, { signal: AbortSignal.any([over.signal, ...(signal ? [signal] : [])]) });
  try {
    return await Promise.race([
      server.tools(),
      late.then(() => {
        throw new Error(`The MCP server "${server.name}" has not answered yet. This session has none of its tools.`);
      }),
    ]);
  } finally {
    over.abort();
  }
}

/** Servers may use longer names than providers accept, and other characters. */
function* withValidNames(tools: readonly Tool[]): Generator<Tool> {
  const taken = new Set<string>();
  for (const tool of tools) {
    const name = tool.name.replace(/[^A-Za-z0-9_-]/g, '_');
    let valid = name.slice(0, 64);
    for (let count = 2; taken.has(valid); count++) valid = `${name.slice(0, 60)}_${count}`;
    taken.add(valid);
    yield { ...tool, name: valid };
  }
}
