import type { DataCategorySchema } from '../../contracts/ontology/ontology-records.js';
import { jsonBytes } from '../../contracts/request.js';
import { shorten } from '../graph/fitting.js';
import { contextBlock } from './subgraph-block.js';

const MAX_BYTES = 7_200;

const GUIDANCE =
  "The workspace Ontology exposes the above dataCategories (domains, entity kinds, populated entities, and event types). Based on the user's semantic intent, configure the target Agent with ontologyAccess ('read' for diagnostics, QA, associative recall, flow query and SOP lookup; 'read-write' when the Agent collects, curates, or records entities, relations, observations, or SOPs into the ontology; 'none' if unrelated) and include voprascli ontology.* instructions in AGENTS.md.";

/** How much of each category is told. */
interface Extent {
  readonly available: number;
  readonly populated: number;
  readonly samples: number;
  readonly standardEvents: number;
  readonly observedEvents: number;
}

const extents: readonly Extent[] = [
  { available: 12, populated: 8, samples: 1, standardEvents: 4, observedEvents: 4 },
  { available: 8, populated: 5, samples: 0, standardEvents: 0, observedEvents: 2 },
];

/** What whoever makes agents has to know of the graph: the kinds of things that are in it. */
export function categoryBlock(categories: readonly DataCategorySchema[]): string {
  const payloadOf = (dataCategories: readonly DataCategorySchema[]) => ({
    routing: 'Ontology data categories disclosed for Agent creation/refinement',
    matchedDomains: categories.map(({ domain }) => domain),
    supportedAccessModes: ['none', 'read', 'read-write'],
    dataCategories,
    agentCreationGuidance: GUIDANCE,
  });
  let payload = payloadOf(categories);
  for (const extent of extents) {
    if (jsonBytes(payload) <= MAX_BYTES) break;
    payload = payloadOf(payload.dataCategories.map((category) => trim(category, extent)));
  }
  return contextBlock(payload);
}

const trim = (category: DataCategorySchema, extent: Extent): DataCategorySchema => ({
  ...category,
  availableKinds: category.availableKinds.slice(0, extent.available),
  populatedKinds: category.populatedKinds.slice(0, extent.populated).map((kind) => ({
    ...kind,
    sampleNames: kind.sampleNames.slice(0, extent.samples).map((name) => shorten(name, 36)),
  })),
  standardEventTypes: category.standardEventTypes.slice(0, extent.standardEvents),
  observedEvents: category.observedEvents.slice(0, extent.observedEvents),
});
