import type { Connections } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import { globalResources } from '../../contracts/skills/catalog.js';
import { StoredFileError } from '../../kernel/json-store.js';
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
    async 'global.resources.catalog'({ offset }) {
      const resources = {
        agents: await agents.list(),
        plugins: await plugins.listAll().catch(refuseUnread),
        skills: await library.listAll(SHORT_PROPOSAL_BYTES).catch(refuseUnread),
        connections,
      };
      return catalogPage(catalogEntries(resources), offset);
    },
  });

/** Neither file is a part of the agents' storage, which has a failure of its own. */
function refuseUnread(error: unknown): never {
  throw error instanceof StoredFileError ? new Refusal('INTERNAL_ERROR', error.detail) : error;
}
