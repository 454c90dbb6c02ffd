import { ask, type Bridge, HostRefusal } from '../../shared/bridge.js';
import type { ChatEvent } from './chat-event.js';

const LOOK_MS = 500;

/** Begins the turn as soon as the agent has finished whatever else it was given, such as a scheduled task. */
export async function* whenFree(
  api: Bridge,
  agentId: string,
  begin: () => AsyncIterable<ChatEvent>,
  signal: AbortSignal,
): AsyncGenerator<ChatEvent> {
  for (let isWaiting = false; ; isWaiting = true) {
    let hasBegun = false;
    try {
      for await (const event of begin()) {
        hasBegun = true;
        yield event;
      }
      return;
    } catch (failure) {
      if (hasBegun || !(failure instanceof HostRefusal) || !(await isBusy(api, agentId, failure))) throw failure;
    }
    if (!isWaiting) yield { type: 'waiting' };
    await new Promise((resolve) => setTimeout(resolve, LOOK_MS));
    if (signal.aborted) return yield { type: 'cancelled' };
  }
}

async function isBusy(api: Bridge, agentId: string, { failure }: HostRefusal): Promise<boolean> {
  if (failure.code === 'EXECUTION_BUSY') return true;
  if (failure.code !== 'AGENT_CONFLICT') return false;
  const { activeExecutionId, preparing } = await ask(api, 'agents.state', { agentId });
  return activeExecutionId !== null || preparing;
}
