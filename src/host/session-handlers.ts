import type { AgentSessions } from '../agents/sessions/agent-sessions.js';
import { type Handlers, Refusal } from '../contracts/operation.js';
import type { sessions } from '../contracts/sessions.js';
import type { Call } from './call.js';
import { type Marks, whileMarked } from './marks.js';

export function sessionHandlers(service: AgentSessions, marks: Marks): Handlers<typeof sessions, Call> {
  /** Meanwhile the agent begins no work, and its conversation is not changed a second time. */
  const change = async <Result>(agentId: string, work: () => Promise<Result>): Promise<Result> => {
    if (marks.starting.has(agentId)) throw new Refusal('EXECUTION_BUSY');
    return whileMarked(marks.starting, agentId, work);
  };
  return {
    'sessions.read': (page) => service.read(page),
    'sessions.list': (page) => service.list(page),
    'sessions.select': ({ agentId, sessionId }) =>
      change(agentId, async () => ({ agentId, sessionId: await service.select(agentId, sessionId) })),
    'sessions.restore': ({ agentId, sessionId }) =>
      change(agentId, async () => {
        await service.restore(agentId, sessionId);
        return { restored: true };
      }),
    'sessions.cleanup': ({ agentId }) => change(agentId, () => service.cleanup(agentId)),
    'agents.session': async ({ agentId }) => ({ agentId, sessionId: await service.current(agentId) }),
    'agents.newSession': ({ agentId, recovery }) =>
      change(agentId, async () => {
        const expected = await service.current(agentId);
        if (recovery) {
          const detail = 'Reload conversation history; automatic reset from a display error is disabled.';
          throw new Refusal('AGENT_CONFLICT', detail);
        }
        const { sessionId } = await service.begin(agentId, { scope: 'chat', fresh: true, expected });
        return { agentId, sessionId };
      }),
  };
}
