import { resources as family } from '../../contracts/agents/resources.js';
import { serve } from '../../contracts/serve.js';
import type { AgentResources } from '../resources/agent-resources.js';

export const resourceHandlers = ({ resources }: { readonly resources: AgentResources }) =>
  serve(family, {
    'resources.list': (page) => resources.list(page),
    'resources.read': (page) => resources.read(page),
    'resources.write': (change) => resources.write(change),
    'resources.remove': (change) => resources.remove(change),
  });
