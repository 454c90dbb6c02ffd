import { mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { AgentStore } from './store/agent-store.js';

/** A workspace with its system agents, for one test. */
export async function openTestWorkspace(): Promise<{ root: string; agents: AgentStore }> {
  const root = await realpath(await mkdtemp(join(tmpdir(), 'workspace-')));
  onTestFinished(() => rm(root, { recursive: true }));
  const agents = new AgentStore(() => root);
  await agents.bootstrap();
  return { root, agents };
}
