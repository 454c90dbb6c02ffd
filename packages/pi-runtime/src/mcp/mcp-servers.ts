import type { McpServerConfig } from './config.js';
import { McpServer } from './mcp-server.js';

/** The running servers of one process. */
export class McpServers {
  private running = new Map<string, McpServer>();

  /** Gives servers for these descriptions, and ends all others. One that has not changed goes on as it is. */
  choose(
    configs: ReadonlyMap<string, McpServerConfig>,
    { cwd, env }: { readonly cwd: string; readonly env: NodeJS.ProcessEnv },
  ): McpServer[] {
    const chosen = new Map<string, McpServer>();
    for (const [name, config] of configs) {
      const program = { ...config, env: { ...env, ...config.env }, cwd };
      const key = JSON.stringify([name, program]);
      chosen.set(key, this.running.get(key) ?? new McpServer(name, program));
    }
    for (const [key, server] of this.running) if (!chosen.has(key)) void server.close();
    this.running = chosen;
    return [...chosen.values()];
  }

  async close(): Promise<void> {
    const servers = [...this.running.values()];
    this.running.clear();
    await Promise.all(servers.map((server) => server.close()));
  }
}
