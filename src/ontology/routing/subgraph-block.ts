import type { EntityRecordSchema, TraversalSchema } from '../../contracts/ontology/ontology-records.js';
import { groupBy } from '../../kernel/group.js';
import type { OntologyStore } from '../graph/store.js';

const LATEST = 5;
const MOST_NAMESAKES = 10;

/** What the prompt says of a thing and its surroundings. */
export function formatInjectedSubgraph(
  store: OntologyStore,
  entityId: string,
  routing: string,
  sameName: readonly object[] = [],
): string {
  const { found, isNear } = surroundings(store, entityId);
  const current = found.nodes.filter(({ supersededBy }) => supersededBy.length === 0);
  const shown = new Set(current.map(({ id }) => id));
  return contextBlock({
    routing,
    root: told(found.root),
    nodes: current.map(told),
    edges: found.edges
      .filter(({ fromId, predicate, toId }) => predicate !== 'SUPERSEDES' && shown.has(fromId) && shown.has(toId))
      .map(({ fromId, predicate, toId, depth }) => ({ fromId, predicate, toId, depth })),
    observations: found.observations.map(({ entityId, eventType, severity, observedAt, summary }) => ({
      entityId,
      eventType,
      severity,
      observedAt,
      summary,
    })),
    applicableKnowledge: found.applicableKnowledge.map(
      ({ knowledge: { id, kind, name, summary }, targetEntityId }) => ({
        id,
        kind,
        name,
        summary,
        appliesTo: targetEntityId,
      }),
    ),
    ...(mayLackOlder(found) && { observationLimit: `Of each thing, at most the latest ${LATEST} are here.` }),
    ...(isNear && { relationLimit: 'Only what is directly at the thing is here, not what lies beyond.' }),
    ...(found.coverage && { coverage: found.coverage }),
    ...(sameName.length > 0 && { othersOfTheSameName: sameName.slice(0, MOST_NAMESAKES) }),
    ...(sameName.length > MOST_NAMESAKES && { moreOfTheSameName: sameName.length - MOST_NAMESAKES }),
  });
}

const mayLackOlder = ({ observations }: TraversalSchema): boolean =>
  [...groupBy(observations, ({ entityId }) => entityId).values()].some(({ length }) => length === LATEST);

/** Where two steps lead to more than fits, such as by way of a busy site, one step that is told whole says more. */
function surroundings(store: OntologyStore, startEntityId: string) {
  const within = (maxDepth: number) =>
    store.invoke('ontology.traverse', {
      startEntityId,
      direction: 'both',
      maxDepth,
      includeExpiredRelations: false,
      includeObservations: true,
      observationLimitPerEntity: LATEST,
      includeKnowledge: true,
    });
  const wide = within(2);
  return wide.coverage ? { found: within(1), isNear: true } : { found: wide, isNear: false };
}

const told = ({ id, kind, name, status, summary, aliases, attributes }: EntityRecordSchema) => ({
  id,
  kind,
  name,
  status,
  summary,
  aliases,
  attributes,
});

export const contextBlock = (content: object): string =>
  `[Ontology context]\n${JSON.stringify(content)}\n[/Ontology context]`;
