import { sessions as family } from '../../contracts/agents/sessions.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import type { Marks } from '../marks.js';
import type { AgentSessions } from '../sessions/agent-sessions.js';

export interface SessionServices {
  readonly sessions: AgentSessions;
  readonly marks: Marks;
}

export function sessionHandlers({ sessions, marks }: SessionServices) {
  const change = <Result>(agentId: string, work: () => Promise<Result>) => marks.during('conversation', agentId, work);
  return serve(family, {
    'sessions.read': (page) => sessions.read(page),
    'sessions.list': (page) => sessions.list(page),
    'sessions.select': ({ agentId, sessionId }) =>
      change(agentId, async () => ({ agentId, sessionId: await sessions.select(agentId, sessionId) })),
    'sessions.restore': ({ agentId, sessionId }) =>
      change(agentId, async () => {
        await sessions.restore(agentId, sessionId);
        return { restored: true };
      }),
    'sessions.cleanup': ({ agentId }) => change(agentId, () => sessions.cleanup(agentId)),
    'agents.session': async ({ agentId }) => ({ agentId, sessionId: await sessions.current(agentId) }),
    'agents.newSession': ({ agentId, recovery }) =>
      change(agentId, async () => {
        const expected = await sessions.current(agentId);
        if (recovery) {
          const detail = 'Reload conversation history; automatic reset from a display error is disabled.';
          throw new Refusal('AGENT_CONFLICT', detail);
        }
        const { sessionId } = await sessions.begin(agentId, { scope: 'chat', fresh: true, expected });
        return { agentId, sessionId };
      }),
  });
}
