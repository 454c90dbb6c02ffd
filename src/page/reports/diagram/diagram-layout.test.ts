import { expect, test } from 'vitest';
import { nextItem } from '../arrow-keys.js';
import { diagramLayout, type Graph, nodeHeight, nodeWidth } from './diagram-layout.js';
import { edgePath } from './edge-path.js';
import { shortLabel } from './edges.js';
import { fitFactor } from './use-fit.js';

/** Nodes are called by a letter, edges written like "AB". */
const graphOf = (nodes: string, edges: readonly string[] = [], direction: 'LR' | 'TB' = 'LR'): Graph => ({
  title: 'G',
  direction,
  nodes: [...nodes].map((id) => ({ id, label: id, kind: 'process' })),
  edges: edges.map(([from = '', to = ''], n) => ({ id: `${n}`, from, to, dashed: false })),
});

test.each<[string, Graph, string, number, number]>([
  ['one node', graphOf('A'), 'A64,96', 312, 280],
  ['one node from above', graphOf('A', [], 'TB'), 'A144,64', 472, 216],
  ['a chain', graphOf('ABC', ['AB', 'BC']), 'A64,96 B328,96 C592,96', 840, 280],
  [
    'two ways to one node, which stands between them',
    graphOf('ABC', ['AC', 'BC']),
    'A64,96 B64,240 C328,168',
    576,
    424,
  ],
  [
    'a circle, which begins with its first node',
    graphOf('ABC', ['AB', 'BC', 'CA']),
    'A64,96 B328,96 C592,96',
    840,
    280,
  ],
  ['a node that leads to itself', graphOf('AB', ['AA', 'AB'], 'TB'), 'A144,64 B144,240', 472, 392],
])('lays out %s', (_what, graph, places, width, height) => {
  const layout = diagramLayout(graph);
  expect(layout.nodes.map(({ id, x, y }) => `${id}${x},${y}`).join(' ')).toBe(places);
  expect([layout.width, layout.height]).toEqual([width, height]);
});

test.each([
  ['forward', 'LR', [64, 96], [328, 240], 0, 'M248,140C288,140 288,284 328,284', 288, 212],
  ['down', 'TB', [144, 64], [384, 240], 0, 'M236,152C236,196 476,196 476,240', 356, 196],
  ['back', 'LR', [328, 96], [64, 96], 1, 'M454,96C454,62 454,62 420,62L122,62Q122,62 122,96', 288, 62],
  ['up', 'TB', [144, 240], [144, 64], 4, 'M328,300C352,300 352,300 352,284L352,92Q352,92 328,92', 352, 196],
] as const)('an edge leads %s', (_way, direction, [ax, ay], [bx, by], index, path, x, y) => {
  expect(edgePath({ x: ax, y: ay }, { x: bx, y: by }, direction, index)).toEqual({ path, x, y });
});

test.each([
  ['x'.repeat(22), 'x'.repeat(22)],
  ['x'.repeat(23), `${'x'.repeat(21)}…`],
  ['連線的說明文字很長很長很長', '連線的說明文字很長很…'],
])('%s is written as %s', (label, short) => {
  expect(shortLabel(label)).toBe(short);
});

test.each([
  [{ width: 312, height: 280 }, 1_000, 1],
  [{ width: 2_000, height: 280 }, 1_000, 0.5],
  [{ width: 16_000, height: 280 }, 1_000, 0.2],
  [{ width: 472, height: 2_600 }, 1_000, 0.2],
  [{ width: 472, height: 2_680 }, 1_000, 520 / 2_680],
])('a drawing of %j is fitted into %d', (size, room, factor) => {
  expect(fitFactor(size, room)).toBe(factor);
});

test('the arrow keys reach every node, wherever it stands', () => {
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  for (let round = 0; round < 200; round++) {
    const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'].slice(0, 2 + random(50));
    const edges = Array.from({ length: random(80) }, () => [0, 0].map(() => letters[random(letters.length)]).join(''));
    const { nodes } = diagramLayout(graphOf(letters.join(''), edges, random(2) ? 'LR' : 'TB'));
    const boxes = nodes.map(({ x, y }) => ({ left: x, top: y, width: nodeWidth, height: nodeHeight }));
    const reached = new Set([0]);
    for (const from of reached) {
      for (const key of ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']) {
        const next = nextItem(boxes, from, key);
        if (next >= 0) reached.add(next);
      }
    }
    expect(reached.size).toBe(nodes.length);
  }
});
