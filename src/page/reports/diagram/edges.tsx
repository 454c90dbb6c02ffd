import { useId } from 'react';
import { textWidth } from '../text-width.js';
import { type DiagramLayout, type Edge, type Graph, nodeHeight, nodeWidth } from './diagram-layout.js';
import { edgePath } from './edge-path.js';
import { INDIGO, statusColors } from './node-kinds.js';

export interface PlacedEdge extends Edge {
  path: string;
  /** The middle of the edge's label. */
  x: number;
  y: number;
  /** The label lies behind a node. */
  isHidden: boolean;
}

export function placeEdges({ edges, direction }: Graph, { nodes }: DiagramLayout): PlacedEdge[] {
  const places = new Map(nodes.map((node) => [node.id, node]));
  return edges.flatMap((edge, index) => {
    const [from, to] = [places.get(edge.from), places.get(edge.to)];
    if (!from || !to) return [];
    const { path, x, y: line } = edgePath(from, to, direction, index);
    const y = direction === 'LR' ? line - 18 : line;
    const isHidden = nodes.some((node) => inside(x - node.x, nodeWidth) && inside(y - node.y, nodeHeight));
    return { ...edge, path, x, y, isHidden };
  });
}

const inside = (distance: number, size: number) => distance > 0 && distance < size;

export const touchesNode = ({ from, to }: Edge, id: string): boolean => from === id || to === id;

interface Props {
  edges: readonly PlacedEdge[];
  layout: DiagramLayout;
  selected: string | undefined;
}

const isDimmed = (edge: Edge, selected: string | undefined) => selected !== undefined && !touchesNode(edge, selected);

export function Edges({ edges, layout, selected, isNetwork }: Props & { isNetwork: boolean }) {
  const arrow = useId();
  return (
    <svg aria-hidden width={layout.width} height={layout.height} className="absolute inset-0" fill="none">
      <defs>
        <marker
          id={arrow}
          viewBox="0 0 10 10"
          refX={9}
          refY={5}
          markerWidth={7}
          markerHeight={7}
          orient="auto-start-reverse"
        >
          <path d="M1,1L9,5L1,9" stroke="context-stroke" strokeWidth={1.5} />
        </marker>
      </defs>
      {edges.map((edge) => {
        const { id, path, x, y, label, status, dashed } = edge;
        const isLit = selected !== undefined && touchesNode(edge, selected);
        const width = Math.min(160, textWidth(label ?? '') + 16);
        return (
          <g key={id} opacity={isDimmed(edge, selected) ? 0.18 : 1}>
            <path
              d={path}
              stroke={status ? statusColors[status] : isLit ? INDIGO : '#a1a1aa'}
              strokeWidth={isLit ? 2.5 : 1.6}
              strokeDasharray={dashed ? '5 5' : undefined}
              markerEnd={isNetwork ? undefined : `url(#${arrow})`}
            />
            {label && (
              <rect x={x - width / 2} y={y - 10} width={width} height={20} rx={6} className="fill-raised stroke-line" />
            )}
          </g>
        );
      })}
    </svg>
  );
}

/** Drawn after the nodes, so that none covers the ends of a long one beside it. */
export const EdgeLabels = ({ edges, layout, selected }: Props) => (
  <svg
    aria-hidden
    width={layout.width}
    height={layout.height}
    className="pointer-events-none absolute inset-0 fill-ink-2 stroke-raised [paint-order:stroke]"
    strokeWidth={3}
    textAnchor="middle"
    fontSize={11}
  >
    {edges.map((edge) =>
      edge.label && !edge.isHidden ? (
        <text key={edge.id} x={edge.x} y={edge.y + 4} opacity={isDimmed(edge, selected) ? 0.18 : 1}>
          {shortLabel(edge.label)}
        </text>
      ) : null,
    )}
  </svg>
);

const MAX_LABEL = 22;

/** A wide character, such as a Chinese one, takes the room of two. */
export function shortLabel(label: string): string {
  const room = (text: string) => [...text].reduce((sum, letter) => sum + (letter.charCodeAt(0) > 255 ? 2 : 1), 0);
  if (room(label) <= MAX_LABEL) return label;
  const letters = [...label];
  while (room(letters.join('')) >= MAX_LABEL) letters.pop();
  return `${letters.join('')}…`;
}
