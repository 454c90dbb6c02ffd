import { resources as family } from '../../contracts/agents/resources.js';
import { serve } from '../../contracts/serve.js';
import type { KeptVersions } from '../kept-versions.js';
import type { AgentResources } from '../resources/agent-resources.js';

export interface ResourceServices {
  readonly resources: AgentResources;
  readonly versions: KeptVersions;
}

export const resourceHandlers = ({ resources, versions }: ResourceServices) =>
  serve(family, {
    'resources.list': (page) => resources.list(page),
    'resources.read': (page) => resources.read(page),
    'resources.write': async (change, { agent }) => resources.write(change, await versions.before(agent)),
    'resources.remove': async (change, { agent }) => resources.remove(change, await versions.before(agent)),
  });
