import type { Connections } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { serve } from '../../contracts/serve.js';
import { type CatalogPageSchema, globalResources } from '../../contracts/skills/catalog.js';
import { storageFault } from '../../kernel/storage-fault.js';
import { catalogEntries } from '../catalog/catalog-entries.js';
import { catalogPage } from '../catalog/catalog-page.js';
import { SHORT_PROPOSAL_BYTES } from '../library/skill-view.js';
import type { Skills } from '../service.js';

export interface CatalogServices {
  readonly skills: Pick<Skills, 'library' | 'plugins'>;
  readonly agents: { list(): Promise<readonly AgentRecordSchema[]> };
  readonly connections: Connections;
}

export const catalogHandlers = ({ skills: { library, plugins }, agents, connections }: CatalogServices) =>
  serve(globalResources, {
    async 'global.resources.catalog'({ offset }, { agent }) {
      const unavailable: CatalogPageSchema['unavailable'] = {};
      const without = (list: 'plugins' | 'skills') => (error: unknown) => {
        const fault = storageFault(error);
        if (fault === undefined) throw error;
        unavailable[list] = fault;
        return [];
      };
      const users = await agents.list();
      const resources = {
        agents: agent ? users.map((user) => ({ ...user, name: user.id })) : users, // names can hold account data
        plugins: await plugins.listAll().catch(without('plugins')),
        skills: await library.listAll(SHORT_PROPOSAL_BYTES).catch(without('skills')),
        connections,
      };
      const page = catalogPage(catalogEntries(resources), offset);
      return Object.keys(unavailable).length > 0 ? { ...page, unavailable } : page;
    },
  });
