import { numberFormat } from './number-formats.js';
import { paragraphsOf } from './paragraphs.js';
import { attributeOf, decoded, tagsOf } from './xml.js';

/** What is told of a series: its title, and something for each point. */
type Part = 'tx' | 'cat' | 'val' | 'xVal' | 'yVal';
const isPart = (name: string): name is Part => /^(?:tx|cat|val|xVal|yVal)$/.test(name);

/** The title of a chart, and for each series a line with the figures that people read off the picture. */
export function chartText(xml: string): string {
  const lines = [paragraphsOf(xml)];
  let series: Partial<Record<Part, Map<number, string>>> = {};
  let part: Part = 'tx';
  let point = 0;
  let show = decoded;
  for (const tag of tagsOf(xml)) {
    const { name, kind, text } = tag;
    if (name === 'ser' && kind === 'end') {
      const { tx, cat, val, xVal = cat, yVal = val } = series;
      const points = [...(yVal ?? [])].map(([index, value]) => `${xVal?.get(index) ?? index + 1} = ${value}`);
      lines.push(`${tx?.get(0) ?? ''}: ${points.join(', ')}`);
    } else if (kind !== 'start') continue;
    if (name === 'ser') series = {};
    if (isPart(name)) [part, show] = [name, decoded];
    if (name === 'formatCode') {
      const format = numberFormat(0, decoded(text));
      show = (value) => format(Number(value), false);
    }
    if (name === 'pt') point = Number(attributeOf(tag, 'idx'));
    if (name === 'v') {
      const values = series[part] ?? new Map<number, string>();
      series[part] = values;
      if (!values.has(point)) values.set(point, show(text)); // later ones are what several points have in common
    }
  }
  return lines.join('\n').trim();
}
