import { realpath, stat } from 'node:fs/promises';
import {
  createCodemodeExtension,
  createMcpExtension,
  createToolSearchExtension,
  type DefaultResourceLoader,
  McpServers,
  type Tool,
} from '@ulmira/pi-runtime';
import { isCodemodeEnabled, type PiCodingSchema } from '../../contracts/agents/agent-configuration.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { CacheSettingsSchema } from '../../contracts/models/cache.js';
import { codingFolder } from '../../formats/coding-packages.js';
import { makeFolder } from '../../kernel/make-folder.js';
import type { ResourceSnapshot } from '../tools/resource-snapshot.js';
import { type CodingParts, createCodingLoader, type Watching } from './coding-loader.js';
import { codingSettings } from './coding-settings.js';
import { codingEnvironment, codingTools } from './coding-tools.js';

/** What a session needs to work in a project of the user. */
export interface PiCoding extends CodingParts {
  readonly tools: (snapshot: ResourceSnapshot) => Tool[];
  readonly createLoader: (watching: Watching) => Promise<DefaultResourceLoader>;
}

/** The servers go on from one execution to the next. */
const mcpServers = new McpServers();

export async function preparePiCoding(
  context: AgentContext,
  { projectDirectory }: PiCodingSchema,
  cache: CacheSettingsSchema,
  signal?: AbortSignal,
): Promise<PiCoding> {
  if (context.ownership !== 'user' || context.connectionConsent || context.connections?.length) {
    throw new Error('Pi coding requires a user Agent without active managed connection bindings.');
  }
  const cwd = await realpath(projectDirectory);
  if (!(await stat(cwd)).isDirectory()) throw new Error('Coding project is not a directory.');
  const agentDir = codingFolder(context.cwd);
  await makeFolder(agentDir);
  process.env.PI_CODING_AGENT_DIR = agentDir;

  const env = await codingEnvironment(context);
  const notices: string[] = [];
  const report = (notice: string) => void notices.push(notice);
  const parts: CodingParts = {
    cwd,
    agentDir,
    settings: await codingSettings(cwd, context, cache),
    extensions: [
      ...(isCodemodeEnabled(context) ? [createCodemodeExtension()] : []),
      createToolSearchExtension(),
      createMcpExtension({ cwd, env: process.env, servers: mcpServers, report, signal }),
    ],
    notices,
    signal,
  };
  return {
    ...parts,
    tools: (snapshot) => codingTools(cwd, env, snapshot),
    createLoader: (watching) => createCodingLoader(context, parts, watching),
  };
}
