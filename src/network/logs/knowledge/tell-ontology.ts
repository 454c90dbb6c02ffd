import { VOPRA_CONNECTION_ID } from '../../../contracts/connections/account.js';
import {
  OntologyAliasSchema,
  OntologyObserveInputSchema,
  OntologyUpsertInputSchema,
} from '../../../contracts/ontology/ontology-inputs.js';
import type { WorkspaceOntology } from '../../../ontology/service.js';
import type { NotableEvent } from './notable-events.js';

export type Knowledge = Pick<WorkspaceOntology, 'retainConnectionSources' | 'invoke'>;

/** Puts down what happened, at the devices that the graph knows or else at the site. What it refuses is left out. */
export async function tellOntology(
  ontology: Knowledge,
  sourceRootId: string,
  events: readonly NotableEvent[],
): Promise<void> {
  // First of all: whoever reads the graph from now on may be reading data of the account.
  await ontology.retainConnectionSources([{ connectionId: VOPRA_CONNECTION_ID, capabilities: ['vopra.manage'] }]);
  const site = await siteOf(ontology, sourceRootId);
  const targets = new Map<string | undefined, string>();
  for (const { hostname, ...event } of events) {
    const entityId = targets.get(hostname) ?? (await deviceNamed(ontology, hostname)) ?? site;
    targets.set(hostname, entityId);
    const observation = { entityId, ...event, provenance: { source: 'vopra-syslog' } };
    try {
      await ontology.invoke('ontology.observe', OntologyObserveInputSchema.parse(observation));
    } catch (error) {
      console.error('The ontology took no note of an event in a log:', error);
    }
  }
}

/** All batches of one root meet at one site. */
async function siteOf(ontology: Knowledge, sourceRootId: string): Promise<string> {
  const id = `site:${sourceRootId.replace(/^vopra:/, '').slice(0, 12)}`;
  const { exactMatch } = await ontology.invoke('ontology.resolve', { id });
  if (exactMatch) return id;
  const site = {
    id,
    kind: 'site',
    name: sourceRootId,
    status: 'active',
    summary: 'VOPRA managed network site.',
    attributes: { sourceId: sourceRootId },
    aliases: [{ namespace: 'vopra', value: sourceRootId }],
  };
  await ontology.invoke('ontology.upsert', OntologyUpsertInputSchema.parse({ entities: [site] }));
  return id;
}

async function deviceNamed(ontology: Knowledge, hostname: string | undefined): Promise<string | undefined> {
  for (const namespace of ['hostname', 'ip']) {
    const { data: alias } = OntologyAliasSchema.safeParse({ namespace, value: hostname });
    const found = alias && (await ontology.invoke('ontology.resolve', { alias }));
    if (found?.exactMatch) return found.exactMatch.id;
  }
  return undefined;
}
