import type { PropsOf } from '../props-of.js';

export type Graph = PropsOf<'FlowDiagram'>;
export type Node = Graph['nodes'][number];
export type Edge = Graph['edges'][number];

export interface PlacedNode extends Node {
  x: number;
  y: number;
}

export interface DiagramLayout {
  nodes: readonly PlacedNode[];
  width: number;
  height: number;
}

export const nodeWidth = 184;
export const nodeHeight = 88;

/** How far layers lie apart, and the nodes within one, with the margins around all. */
const spacing = {
  LR: { layer: 264, position: 144, margin: { x: 64, y: 96 } },
  TB: { layer: 176, position: 240, margin: { x: 144, y: 64 } },
} as const;

/** Puts the nodes into layers, each as far from a beginning as its shortest way. */
export function diagramLayout(graph: Graph): DiagramLayout {
  const layerOf = layersOf(graph);
  const layers: Node[][] = Array.from({ length: Math.max(...layerOf.values()) + 1 }, () => []);
  for (const node of graph.nodes) layers[layerOf.get(node.id) ?? 0]?.push(node);
  const breadth = Math.max(...layers.map(({ length }) => length));

  const { layer, position, margin } = spacing[graph.direction];
  const isAcross = graph.direction === 'LR';
  const places = new Map<string, { x: number; y: number }>();
  layers.forEach((nodes, depth) => {
    nodes.forEach(({ id }, index) => {
      const [along, aside] = [depth * layer, (index + (breadth - nodes.length) / 2) * position];
      places.set(id, { x: margin.x + (isAcross ? along : aside), y: margin.y + (isAcross ? aside : along) });
    });
  });
  const [columns, rows] = isAcross
    ? [layers.length * layer, breadth * position]
    : [breadth * position, layers.length * layer];
  const [column, row] = isAcross ? [layer, position] : [position, layer];
  return {
    nodes: graph.nodes.map((node) => ({ ...node, ...(places.get(node.id) ?? margin) })),
    width: 2 * margin.x + columns - (column - nodeWidth),
    height: 2 * margin.y + rows - (row - nodeHeight),
  };
}

/** A node keeps the first layer that it gets. Cycles that nothing leads into begin with their first node. */
function layersOf({ nodes, edges }: Graph): ReadonlyMap<string, number> {
  const entered = new Set(edges.flatMap(({ from, to }) => (from === to ? [] : to)));
  const layers = new Map<string, number>();
  for (const { id } of [...nodes.filter((node) => !entered.has(node.id)), ...nodes]) {
    if (layers.has(id)) continue;
    layers.set(id, 0);
    const queue = [id];
    for (const current of queue) {
      for (const { from, to } of edges) {
        if (from !== current || layers.has(to)) continue;
        layers.set(to, (layers.get(current) ?? 0) + 1);
        queue.push(to);
      }
    }
  }
  return layers;
}
