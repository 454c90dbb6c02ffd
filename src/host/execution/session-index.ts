import { readFile, rm } from 'node:fs/promises';
import type { AgentStore } from '../../agents/agent-store.js';
import { atomicFile } from '../../kernel/atomic-file.js';
import { isMissing } from '../../kernel/errors.js';
import { managedPath } from '../../kernel/managed-path.js';

const INDEX = '.ruravo/session-index.json';

type Agents = Pick<AgentStore, 'access'>;

/** The agent's index of its conversations, byte for byte; undefined when it has none yet. */
export const readSessionIndex = (agents: Agents, agentId: string): Promise<Buffer | undefined> =>
  agents.access(agentId, {}, async ({ directory }) =>
    readFile(await managedPath(directory, INDEX)).catch((error) => {
      if (isMissing(error)) return undefined;
      throw error;
    }),
  );

export const restoreSessionIndex = (agents: Agents, agentId: string, before: Buffer | undefined): Promise<void> =>
  agents.access(agentId, {}, async ({ directory }) => {
    const path = await managedPath(directory, INDEX);
    if (before) await atomicFile(path, before);
    else await rm(path, { force: true });
  });
