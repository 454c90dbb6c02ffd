import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Tool } from '@ulmira/pi-runtime';
import { onTestFinished } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { createBasicTools } from './basic-tools.js';
import type { GuardOptions } from './file-guard.js';
import { ResourceSnapshot } from './resource-snapshot.js';

export interface TestAgent {
  readonly workspace: string;
  readonly context: AgentContext;
}

/** An agent called "garden" in a workspace with these files, which goes away with the test. */
export async function testAgent(
  files: Readonly<Record<string, string | Uint8Array>> = {},
  more: Partial<AgentContext> | ((workspace: string) => Partial<AgentContext>) = {},
): Promise<TestAgent> {
  const workspace = await realpath(await mkdtemp(join(tmpdir(), 'ulmira-agent-')));
  onTestFinished(() => rm(workspace, { recursive: true, force: true }));
  const cwd = join(workspace, 'agents', 'garden');
  await mkdir(cwd, { recursive: true });
  for (const [path, content] of Object.entries(files)) {
    await mkdir(dirname(join(workspace, path)), { recursive: true });
    await writeFile(join(workspace, path), content);
  }
  const context: AgentContext = {
    id: 'garden',
    ownership: 'user',
    revision: 1,
    cwd,
    new: false,
    bash: false,
    resources: {},
    inputs: [],
    outputRules: '',
    ontologyAccess: 'read',
    ...(typeof more === 'function' ? more(workspace) : more),
  };
  return { workspace, context };
}

/** The agent's file tools. Unless the test says otherwise, it may read all that its settings let it. */
export function fileTools(context: AgentContext, options: Partial<GuardOptions> = {}): Tool[] {
  const yes = async () => true;
  const places = { dataDirectory: join(tmpdir(), 'no-such-folder') };
  const lenient = { authorize: yes, prepareOwnChange: yes, hasTool: () => true, ...places };
  return createBasicTools(context, { ...lenient, ...options }, new ResourceSnapshot(context));
}

/** Calls one of the tools and gives what the model reads of the answer. */
export async function callTool(
  tools: readonly Tool[],
  name: string,
  args: Record<string, unknown>,
  signal?: AbortSignal,
): Promise<string> {
  const tool = tools.find((candidate) => candidate.name === name);
  if (!tool) throw new Error(`There is no tool "${name}".`);
  const { content } = await tool.execute('call', args, signal);
  return content.map((part) => (part.type === 'text' ? part.text : `<${part.mimeType}>`)).join('\n');
}
