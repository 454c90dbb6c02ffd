import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { z } from 'zod';
import { cutText } from '../agent/cut-text.js';
import type { Tool, ToolResult } from '../types.js';
import { PI_VERSION } from '../version.js';
import type { ServerProcess, ServerProgram } from './server-process.js';
import { toolResult } from './tool-result.js';

/** The first start of a server may have to download it. */
const START_MS = 120_000;
const LIST_MS = 30_000;
/** A call may take longer as long as the server tells of its progress. */
const CALL_MS = 300_000;
const MAX_TOOLS = 1000;
const MAX_DESCRIPTION = 4000;

/** All that is used of a list. The protocol's own schema refuses the whole of it for one tool that describes itself oddly. */
const ToolList = z.object({
  tools: z.array(
    z.object({
      name: z.string(),
      title: z.string().optional(),
      description: z.string().optional(),
      inputSchema: z.record(z.string(), z.unknown()).default({}),
      execution: z.object({ taskSupport: z.string().optional() }).optional(),
    }),
  ),
  nextCursor: z.string().optional(),
});

/** A server that runs from its first use on, and again when it is used after its end. */
export class McpServer {
  private connection: Promise<Client> | undefined;
  private process: ServerProcess | undefined;

  constructor(
    readonly name: string,
    private readonly program: ServerProgram,
  ) {}

  async tools(): Promise<Tool[]> {
    return this.use(async (client) => {
      const tools: Tool[] = [];
      let cursor: string | undefined;
      do {
        const request = { method: 'tools/list', params: { cursor } } as const;
        const page = await client.request(request, ToolList, { timeout: LIST_MS });
        for (const { name, title, description = name, inputSchema, execution } of page.tools) {
          if (execution?.taskSupport === 'required') continue; // it has no answer for a plain call
          tools.push({
            name: `mcp_${this.name}_${name}`,
            label: `${this.name}: ${title ?? name}`,
            description: cutText(description, MAX_DESCRIPTION),
            parameters: inputSchema,
            checksArguments: true,
            execute: (_callId, args, signal) => this.call(name, args, signal),
          });
        }
        cursor = page.tools.length > 0 ? page.nextCursor : undefined; // empty pages could go on without end
      } while (cursor !== undefined && tools.length < MAX_TOOLS);
      return tools;
    });
  }

  /** Also ends a server that has yet to answer for the first time. */
  async close(): Promise<void> {
    await this.process?.close();
  }

  /** The client's own call refuses answers that are not of the form that the server has promised. A model reads them all. */
  private call(name: string, args: Record<string, unknown>, signal?: AbortSignal): Promise<ToolResult> {
    const options = { signal, timeout: CALL_MS, resetTimeoutOnProgress: true, onprogress: () => {} };
    return this.use(async (client) => {
      const { CallToolResultSchema } = await import('@modelcontextprotocol/sdk/types.js');
      const request = { method: 'tools/call', params: { name, arguments: args } } as const;
      return toolResult(await client.request(request, CallToolResultSchema, options));
    });
  }

  private async use<Result>(work: (client: Client) => Promise<Result>): Promise<Result> {
    this.connection ??= this.connect();
    try {
      return await work(await this.connection);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      const lastWords = this.connection === undefined ? `\n${this.process?.complaint}` : '';
      throw new Error(`The MCP server "${this.name}" failed. ${reason}${lastWords}`.trim());
    }
  }

  private async connect(): Promise<Client> {
    // Large, and needed by few.
    const [{ Client }, { ServerProcess }] = await Promise.all([
      import('@modelcontextprotocol/sdk/client/index.js'),
      import('./server-process.js'),
    ]);
    const client = new Client({ name: 'pi-runtime', version: PI_VERSION });
    this.process = new ServerProcess(this.program);
    client.onclose = () => {
      this.connection = undefined;
    };
    await client.connect(this.process, { timeout: START_MS });
    return client;
  }
}
