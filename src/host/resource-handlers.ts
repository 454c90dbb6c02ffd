import type { AgentResources } from '../agents/agent-resources.js';
import { resources as family } from '../contracts/resources.js';
import { type AgentWork, deleteAgent } from './agent-work.js';
import { serve } from './serve.js';

export const resourceHandlers = ({ resources, ...work }: AgentWork & { readonly resources: AgentResources }) =>
  serve(family, {
    'agents.delete': (request) => deleteAgent(work, request),
    'resources.list': (page) => resources.list(page),
    'resources.read': (page) => resources.read(page),
    'resources.write': (change) => resources.write(change),
    'resources.remove': (change) => resources.remove(change),
  });
