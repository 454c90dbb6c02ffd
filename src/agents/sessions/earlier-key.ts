import { dirname } from 'node:path';
import type { AgentFolder } from '../../formats/execution-files.js';
import { readSnapshot } from '../../formats/execution-snapshot.js';
import { legacySessionCompatibilityKey, sessionCompatibilityKey } from '../../formats/session-key.js';
import { movedPaths } from '../../kernel/moved.js';
import type { Turn } from './turns.js';

/** Whether the key is from the time when consent and model were part of a conversation's key. */
export const isEarlierForm = (key: string): boolean => !key.startsWith('resources-v2:');

const workspaceOf = (agentFolder: string): string => dirname(dirname(agentFolder));

/**
 * Whether both keys stand for the same tools, wherever the workspace was at that time. Only what one of the executions was
 * told can prove it.
 */
export async function provesKey(
  agent: AgentFolder,
  sessionId: string,
  turns: readonly Turn[],
  earlier: string,
  key: string,
): Promise<boolean> {
  for (const { executionId } of turns.toReversed()) {
    const { context } = (await readSnapshot(agent.directory, executionId)) ?? {};
    if (context?.id !== agent.id || context.sessionId !== sessionId) continue;
    const profile = context.connectionConsent?.destination ?? { provider: '', model: '' };
    const keys = [sessionCompatibilityKey(context), legacySessionCompatibilityKey(context, profile)];
    if (!keys.includes(earlier)) continue;
    const coding = movedPaths(context.coding, workspaceOf(context.cwd), workspaceOf(agent.directory));
    return sessionCompatibilityKey({ ...context, coding }) === key;
  }
  return false;
}
