import { type Family, LONG_WAIT_MS } from '../operation.js';
import {
  OntologyCandidatesInputSchema,
  OntologyObserveInputSchema,
  OntologyResolveInputSchema,
  OntologySchemaInputSchema,
  OntologySearchInputSchema,
  OntologyTraverseInputSchema,
  OntologyUpsertInputSchema,
} from './ontology-inputs.js';
import {
  CandidatePageSchema,
  ObservationReceiptSchema,
  ResolutionSchema,
  SchemaDescriptionSchema,
  SearchPageSchema,
  TraversalSchema,
  UpsertReceiptSchema,
} from './ontology-records.js';

const common = {
  agents: 'allowed',
  shows: 'knowledge',
  errors: ['INVALID_REQUEST', 'AGENT_PROTECTED', 'AGENT_CONFLICT', 'AGENT_NOT_FOUND'],
  patience: LONG_WAIT_MS, // one after the other, each waits three seconds for a file that another program holds
} as const;

export const ontology = {
  'ontology.schema': {
    ...common,
    summary:
      "Inspect registered ontology entity kinds and predicates (action: 'inspect', allowed for ontologyAccess 'read' or 'read-write') or register custom schemas (action: 'register', requires 'read-write').",
    mutation: false,
    input: OntologySchemaInputSchema,
    reply: SchemaDescriptionSchema,
    constraints: [
      "action 'inspect' is available when ontologyAccess is 'read' or 'read-write'; action 'register' requires ontologyAccess 'read-write'. Built-in core entity kinds and predicates cannot be overwritten.",
    ],
    examples: [`ruruvevev call ontology.schema '{"action":"inspect","domain":"site-diagnostics"}'`],
  },
  'ontology.resolve': {
    ...common,
    summary:
      'Resolve a cross-system alias (such as an IP, MAC, device ID, part SKU, PO number or work order) or entity ID to its canonical ontology entity and all bound aliases.',
    mutation: false,
    input: OntologyResolveInputSchema,
    reply: ResolutionSchema,
    constraints: [
      "Requires ontologyAccess 'read' or 'read-write'. Supply id, alias {namespace, value} or query. Returns the canonical entity and all cross-system aliases.",
    ],
    examples: [`ruruvevev call ontology.resolve '{"alias":{"namespace":"syslog.ip","value":"192.168.10.25"}}'`],
  },
  'ontology.upsert': {
    ...common,
    summary:
      "Upsert ontology entities with cross-system aliases and bi-temporal relations. Requires ontologyAccess 'read-write'. Enforces required attributes, endpoint kind constraints, alias uniqueness and secret rejection.",
    mutation: true,
    changes: 'own',
    input: OntologyUpsertInputSchema,
    reply: UpsertReceiptSchema,
    constraints: [
      "Requires ontologyAccess 'read-write'. Validates requiredAttributes for the entity kind and allowedFromKinds/allowedToKinds for each predicate. Rejects conflicting aliases across distinct entities and rejects secret/credential values. Historical relations should supply source-supported validFrom and timeBasis source. Unknown effective dates use timeBasis unknown without validFrom; omitted dates are recorded-time only. Agent execution IDs are stamped by the runtime.",
    ],
    examples: [
      `ruruvevev call ontology.upsert '{"entities":[{"id":"device:sw-core-01","kind":"device","name":"Core Switch 01","attributes":{"role":"core-switch"},"aliases":[{"namespace":"syslog.ip","value":"192.168.10.25"}]}]}'`,
    ],
  },
  'ontology.observe': {
    ...common,
    summary:
      "Record a timestamped observation, incident event or hypothesis finding on an entity (by entityId or alias) with provenance. Requires ontologyAccess 'read-write'.",
    mutation: true,
    changes: 'own',
    input: OntologyObserveInputSchema,
    reply: ObservationReceiptSchema,
    constraints: [
      "Requires ontologyAccess 'read-write'. Supply entityId or alias {namespace, value}, eventType, severity, summary and provenance {source, quote}. Rejects secret/credential values. Optional sourceEventId makes immutable source events retry-safe; reusing it with different content is rejected. Agent execution attribution is runtime-owned.",
    ],
    examples: [
      `ruruvevev call ontology.observe '{"alias":{"namespace":"syslog.ip","value":"192.168.10.25"},"eventType":"port.link_down","severity":"critical","summary":"Uplink Gi1/0/24 flapped down","provenance":{"source":"syslog","quote":"LINK-3-UPDOWN Gi1/0/24 down"}}'`,
    ],
  },
  'ontology.traverse': {
    ...common,
    summary:
      'Expand a multi-hop subgraph around a start entity or alias across site-diagnostics, flow and knowledge-base domains, returning nodes, active/historical edges, observations and non-superseded applicableKnowledge.',
    mutation: false,
    input: OntologyTraverseInputSchema,
    reply: TraversalSchema,
    constraints: [
      "Requires ontologyAccess 'read' or 'read-write'. Expands up to maxDepth (1-5) hops from startEntityId or startAlias. asOf bounds observations before applying the per-entity limit and filters relation validity (inclusive start, exclusive end). It is not a historical snapshot of mutable entity attributes. coverage.compacted indicates details or rows were omitted for the byte budget; totals describe the collected subgraph, not the whole database. Never infer absence from a compacted result. Resolve individual entities or narrow traversal for details. Automatically attaches recent observations and active applicableKnowledge (excluding SOPs/Decisions retired via SUPERSEDES).",
    ],
    examples: [
      `ruruvevev call ontology.traverse '{"startAlias":{"namespace":"erp.po_no","value":"PO-9981"},"direction":"both","maxDepth":3}'`,
    ],
  },
  'ontology.candidates': {
    ...common,
    summary:
      'Page through ranked ontology candidates when the current batch lacks evidence. Pass nextInput unchanged to continue.',
    mutation: false,
    input: OntologyCandidatesInputSchema,
    reply: CandidatePageSchema,
    constraints: [
      'Requires ontology read access. Pages contain up to 12 ranked entries from the complete local active-entity catalog; total counts that catalog, and nextInput is null only after its final page. Follow nextInput until the answer is verified or the catalog is exhausted. Broaden with ontology.search if needed.',
    ],
    examples: [`ruruvevev call ontology.candidates '{"request":"Which controller handles duplicate scans?"}'`],
  },
  'ontology.search': {
    ...common,
    summary:
      'Search ontology entities, cross-system aliases and knowledge base records by query, domain, kind, namespace or observation severity.',
    mutation: false,
    input: OntologySearchInputSchema,
    reply: SearchPageSchema,
    constraints: [
      "Requires ontologyAccess 'read' or 'read-write'. Supports filtering by query, domain, kinds, alias namespace and observation severity with bounded pagination.",
    ],
    examples: [`ruruvevev call ontology.search '{"domain":"knowledge-base","query":"SFP"}'`],
  },
} as const satisfies Family;
