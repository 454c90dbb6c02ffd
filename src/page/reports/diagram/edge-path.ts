import { nodeHeight, nodeWidth, type PlacedNode } from './diagram-layout.js';

interface EdgePath {
  path: string;
  /** Where the label of the edge stands. */
  x: number;
  y: number;
}
type Place = Pick<PlacedNode, 'x' | 'y'>;

/** A curve to a node further on; to any other, a way around in one of four lanes. The index is that of the edge. */
export function edgePath(a: Place, b: Place, direction: 'LR' | 'TB', index: number): EdgePath {
  const lane = 24 + (index % 4) * 10;
  if (direction === 'LR') {
    if (b.x > a.x) return curve([a.x + nodeWidth, a.y + nodeHeight / 2], [b.x, b.y + nodeHeight / 2], true);
    const y = Math.min(a.y, b.y) - lane;
    const start = a.x + 126;
    const path = `M${start},${a.y}C${start},${y} ${start},${y} ${a.x + 92},${y}L${b.x + 58},${y}Q${b.x + 58},${y} ${b.x + 58},${b.y}`;
    return { path, x: (a.x + b.x) / 2 + 92, y };
  }
  if (b.y > a.y) return curve([a.x + nodeWidth / 2, a.y + nodeHeight], [b.x + nodeWidth / 2, b.y], false);
  const x = Math.max(a.x, b.x) + nodeWidth + lane;
  const start = a.y + 60;
  const path = `M${a.x + nodeWidth},${start}C${x},${start} ${x},${start} ${x},${a.y + 44}L${x},${b.y + 28}Q${x},${b.y + 28} ${b.x + nodeWidth},${b.y + 28}`;
  return { path, x, y: (a.y + b.y) / 2 + 44 };
}

type Point = readonly [x: number, y: number];

function curve([startX, startY]: Point, [endX, endY]: Point, isAcross: boolean): EdgePath {
  const [x, y] = [(startX + endX) / 2, (startY + endY) / 2];
  const bends = isAcross ? `${x},${startY} ${x},${endY}` : `${startX},${y} ${endX},${y}`;
  return { path: `M${startX},${startY}C${bends} ${endX},${endY}`, x, y };
}
