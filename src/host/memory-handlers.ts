import type { AgentMemory } from '../agents/memory/agent-memory.js';
import type { memory } from '../contracts/memory.js';
import type { Handlers } from '../contracts/operation.js';
import type { Call } from './call.js';

export const memoryHandlers = (service: AgentMemory): Handlers<typeof memory, Call> => ({
  'agents.memory.read': (page) => service.read(page),
  'agents.memory.save': (change, _refuse, { agent }) => service.save(change, agent?.executionId),
  'agents.memory.forget': (change, _refuse, { agent }) => service.forget(change, agent?.executionId),
});
