import { join } from 'node:path';
import { z } from 'zod';
import { isRecord } from '../json.js';
import { readRegularFile } from '../regular-file.js';

const McpServerConfig = z.object({
  command: z.string().min(1),
  args: z.array(z.string()).default([]),
  env: z.record(z.string(), z.string()).default({}),
});
export type McpServerConfig = z.output<typeof McpServerConfig>;

/** Says what the session has to do without. */
export type Report = (notice: string) => void;

/** The servers that a project names in ".pi/mcp.json". What is wrong with one does not concern the others. */
export async function readMcpConfig(project: string, report: Report): Promise<Map<string, McpServerConfig>> {
  const servers = new Map<string, McpServerConfig>();
  const path = join(project, '.pi', 'mcp.json');
  try {
    const file: unknown = JSON.parse((await readRegularFile(path)).toString());
    if (!isRecord(file) || !isRecord(file.mcpServers)) throw new Error('It has no record "mcpServers".');
    for (const [name, config] of Object.entries(file.mcpServers)) {
      const { data, error } = McpServerConfig.safeParse(config);
      if (data) servers.set(name, data);
      else report(`The MCP server "${name}" was left out: ${path} describes it wrongly. ${z.prettifyError(error)}`);
    }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') report(`${path} cannot be used. ${error}`);
  }
  return servers;
}
