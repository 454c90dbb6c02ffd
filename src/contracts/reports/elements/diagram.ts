import { z } from 'zod';
import { hasRepeats } from '../../identifiers.js';
import { text } from '../../text.js';
import { issue } from '../issue.js';
import { healthEnum, label } from './values.js';

const devices = [
  'router',
  'switch',
  'server',
  'endpoint',
  'cloud',
  'firewall',
  'access-point',
  'modem',
  'load-balancer',
  'nas',
  'database',
  'printer',
  'camera',
  'phone',
  'laptop',
  'iot',
  'ups',
  'rack',
] as const;
const steps = ['process', 'decision', 'start', 'end'] as const;

const id = text(1, 80);

const node = z.strictObject({
  id,
  label: text(1, 100),
  kind: z.enum([...devices, ...steps]).default('process'),
  description: text(0, 240).optional(),
  status: healthEnum.optional(),
});

const edge = z.strictObject({
  id,
  from: id,
  to: id,
  label: text(0, 70).optional(),
  status: healthEnum.optional(),
  dashed: z.boolean().default(false),
});

/** A diagram of a network's devices and links, or of a flow's steps and branches. */
export const diagramProps = z
  .strictObject({
    title: label,
    direction: z.enum(['LR', 'TB']).default('LR'),
    nodes: z.array(node).min(1).max(60),
    edges: z.array(edge).max(120),
  })
  .superRefine(({ nodes, edges }, { addIssue }) => {
    const known = new Set(nodes.map(({ id }) => id));
    if (known.size < nodes.length) addIssue(issue('Diagram node IDs must be unique.'));
    if (hasRepeats(edges.map(({ id }) => id))) addIssue(issue('Diagram edge IDs must be unique.'));
    for (const { from, to } of edges) {
      if (!known.has(from) || !known.has(to)) addIssue(issue('Diagram edges must reference existing nodes.'));
    }
  });
