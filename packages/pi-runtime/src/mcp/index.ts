export { createMcpExtension, type McpOptions } from './extension.js';
export { McpServers } from './mcp-servers.js';
