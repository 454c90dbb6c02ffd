import { test } from 'vitest';
import { diagramLayout, nodeHeight, nodeWidth } from '/work/main/src/page/reports/diagram/diagram-layout.js';
const dirs: Record<string, [number, number]> = { R: [1, 0], L: [-1, 0], D: [0, 1], U: [0, -1] };
type B = { x: number; y: number };
const metrics: Record<string, (ahead: number, aside: number, d: string) => number> = {
  'a+2s': (a, s) => a + 2 * s, 'a+s': (a, s) => a + s, 'a+4s': (a, s) => a + 4 * s, 'lex a': (a, s) => a * 1e4 + s, 'lex s': (a, s) => s * 1e4 + a,
  'line first': (a, s, d) => (s < (d === 'R' || d === 'L' ? nodeHeight : nodeWidth) / 2 ? a : 1e5 + a + 2 * s),
  'line first, lex': (a, s, d) => (s < (d === 'R' || d === 'L' ? nodeHeight : nodeWidth) / 2 ? a : 1e6 + a * 1e2 + s),
  'euclid': (a, s) => Math.hypot(a, s), 'cone': (a, s) => (s <= a ? 0 : 1e6) + a + 2 * s, 'cone lex': (a, s) => (s <= a ? 0 : 1e6) + a * 100 + s,
  'layer': (a, s, d) => (d === 'R' || d === 'L' ? a * 1e4 + s : s * 1e4 + a),
};
test('x', () => {
  for (const [name, metric] of Object.entries(metrics)) {
    let seed = 7, bad = 0, missing = 0; const random = (n: number) => { seed = (seed * 48271) % 2147483647; return seed % n; };
    for (let round = 0; round < 2000; round++) {
      const n = 2 + random(50); const nodes = Array.from({ length: n }, (_, i) => ({ id: `${i}`, label: 'x', kind: 'process' as const }));
      const edges = Array.from({ length: random(80) }, (_, i) => ({ id: `${i}`, from: `${random(n)}`, to: `${random(n)}`, dashed: false }));
      const direction = random(2) ? ('LR' as const) : ('TB' as const);
      const at: B[] = diagramLayout({ title: '', direction, nodes, edges }).nodes;
      const reached = new Set([0]);
      for (const f of reached) for (const [d, [x, y]] of Object.entries(dirs)) {
        let best = -1, cost = Infinity; const dd = direction === 'LR' ? d : ({ R: 'D', L: 'U', D: 'R', U: 'L' } as Record<string,string>)[d];
        at.forEach((b, i) => { const dx = b.x - at[f].x, dy = b.y - at[f].y; const ahead = dx * x + dy * y, aside = Math.abs(dx * y) + Math.abs(dy * x); if (ahead <= 1) return; const c = metric(ahead, aside, name === 'layer' ? dd : d); if (c < cost) { cost = c; best = i; } });
        if (best >= 0) reached.add(best);
      }
      if (reached.size < n) { bad++; missing += n - reached.size; }
    }
    console.log(name.padEnd(18), bad, missing);
  }
});
