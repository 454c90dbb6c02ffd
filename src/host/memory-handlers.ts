import type { AgentMemory } from '../agents/memory/agent-memory.js';
import { memory as family } from '../contracts/memory.js';
import { serve } from './serve.js';

export const memoryHandlers = ({ memory }: { readonly memory: AgentMemory }) =>
  serve(family, {
    'agents.memory.read': (page) => memory.read(page),
    'agents.memory.save': (change, _refuse, { agent }) => memory.save(change, agent?.executionId),
    'agents.memory.forget': (change, _refuse, { agent }) => memory.forget(change, agent?.executionId),
  });
