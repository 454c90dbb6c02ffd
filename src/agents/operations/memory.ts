import { memory as family } from '../../contracts/agents/memory.js';
import { serve } from '../../contracts/serve.js';
import type { AgentMemory } from '../memory/agent-memory.js';

export const memoryHandlers = ({ memory }: { readonly memory: AgentMemory }) =>
  serve(family, {
    'agents.memory.read': (page, { agent }) => memory.read(page, agent?.mayHearOfAccounts),
    'agents.memory.save': (change, { agent }) => memory.save(change, agent),
    'agents.memory.forget': (change, { agent }) => memory.forget(change, agent?.executionId),
  });
