import type { AgentResources } from '../agents/agent-resources.js';
import type { Handlers } from '../contracts/operation.js';
import type { resources } from '../contracts/resources.js';
import { type AgentWork, deleteAgent } from './agent-work.js';
import type { Call } from './call.js';

export const resourceHandlers = (work: AgentWork, files: AgentResources): Handlers<typeof resources, Call> => ({
  'agents.delete': (request) => deleteAgent(work, request),
  'resources.list': (page) => files.list(page),
  'resources.read': (page) => files.read(page),
  'resources.write': (change) => files.write(change),
  'resources.remove': (change) => files.remove(change),
});
