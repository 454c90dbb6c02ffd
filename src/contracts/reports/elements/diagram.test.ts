import { expect, test } from 'vitest';
import { faults, parsedReport, single } from '../report.fixture.js';

const node = (id: string) => ({ id, label: id });
const edge = (id: string, from: string, to: string) => ({ id, from, to });
const diagram = (type: string, nodes: object[], edges: object[]) => single(type, { title: 'a', nodes, edges });
const place = (id: string, latitude = 85) => ({ id, label: id, latitude, longitude: -180 });
const map = (...locations: object[]) => single('LocationMap', { title: 'a', locations });

test('a step may lead to itself', () => {
  const { FlowDiagram } = parsedReport(diagram('FlowDiagram', [node('a')], [edge('a', 'a', 'a')])).spec.elements;
  expect(FlowDiagram?.props).toMatchObject({
    direction: 'LR',
    nodes: [{ kind: 'process' }],
    edges: [{ dashed: false }],
  });
});

test.each([
  [
    'repeated ids and loose ends',
    diagram('NetworkTopology', [node('a'), node('a')], [edge('a', 'a', 'b'), edge('a', 'b', 'a')]),
    [
      'Diagram node IDs must be unique.',
      'Diagram edge IDs must be unique.',
      'Diagram edges must reference existing nodes.',
      'Diagram edges must reference existing nodes.',
    ],
  ],
  ['a place in the far north', map(place('a')), []],
  ['one place three times', map(place('a'), place('a'), place('a')), ['Location IDs must be unique.']],
  ['a place beyond the map', map(place('a', 85.5)), ['locations | 0 | latitude | Too big: expected number to be <=85']],
])('%s', (_what, elements, messages) => {
  const [type] = Object.keys(elements);
  expect(faults(elements)).toEqual(messages.map((message) => `spec | elements | ${type} | props | ${message}`));
});
