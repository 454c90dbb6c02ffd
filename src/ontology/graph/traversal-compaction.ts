import type { EntityRecordSchema, TraversalSchema } from '../../contracts/ontology/ontology-records.js';
import { dropLast, excessOf, listedBytes, shorten, shortenEntity } from './fitting.js';

/** Makes a large part of the graph fit into a reply: first without details, then without what is farthest. */
export function compact(found: TraversalSchema): TraversalSchema {
  const { root } = found;
  const observations = found.observations.map((observation) => ({
    ...observation,
    summary: shorten(observation.summary, 160),
    payload: {},
    provenance: { source: observation.provenance.source },
  }));
  const left = {
    ...found,
    root: { ...bare(root), summary: root.summary, aliases: root.aliases.slice(0, 2), attributes: root.attributes },
    nodes: found.nodes.map((node) => (node.id === root.id ? { ...bare(node), summary: null } : bare(node))),
    edges: found.edges.map((edge) => ({
      ...edge,
      attributes: {},
      provenance: { source: edge.provenance.source },
    })),
    observations,
    applicableKnowledge: found.applicableKnowledge.map((item) => ({ ...item, knowledge: bare(item.knowledge) })),
  };
  let excess = dropLast(left.edges, excessOf(left), 2);
  excess = dropLast(left.observations, excess, 1);
  excess = dropLast(left.applicableKnowledge, excess, 1);
  if (dropNodes(left.nodes, excess) <= 0) return left;
  return strip({
    ...left,
    root: { ...bare(root), summary: briefly(left.root, 120).summary, aliases: left.root.aliases },
    nodes: left.nodes.map((node) => briefly(node, 100)),
    applicableKnowledge: left.applicableKnowledge.map((item) => ({
      ...item,
      knowledge: briefly(item.knowledge, 100),
    })),
  });
}

const bare = (entity: EntityRecordSchema): EntityRecordSchema =>
  shortenEntity(entity, { summary: 220, aliases: 0, supersededBy: 3 });

const briefly = (entity: EntityRecordSchema, length: number): EntityRecordSchema => ({
  ...entity,
  summary: entity.summary && shorten(entity.summary, length),
});

const ALWAYS_SHOWN = 5;

/** The start stands first and stays. What something newer has replaced goes before what is only far away. */
function dropNodes(nodes: EntityRecordSchema[], excess: number): number {
  let left = excess;
  for (let at = 1; at < nodes.length && left > 0 && nodes.length > ALWAYS_SHOWN; ) {
    if (nodes[at]?.supersededBy.length) left -= listedBytes(nodes.splice(at, 1)[0], nodes);
    else at++;
  }
  return dropLast(nodes, left, ALWAYS_SHOWN);
}

/** Leaves the start alone in the end. */
function strip(traversal: TraversalSchema): TraversalSchema {
  const { observations, applicableKnowledge, edges, nodes } = traversal;
  let excess = excessOf(traversal);
  for (const list of [observations, applicableKnowledge, edges]) excess = dropLast(list, excess, 0);
  while (excess > 0 && nodes.length > 1) excess -= listedBytes(nodes.splice(1, 1)[0], nodes);
  return traversal;
}
