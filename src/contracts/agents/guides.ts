import { z } from 'zod';
import type { Family } from '../operation.js';

/** What there is a manual for, in the order in which they are listed. */
export const guideTopics = [
  'global-resources',
  'pi-coding',
  'connectors',
  'connector-creation',
  'cache',
  'evaluation',
  'discovery',
  'agents',
  'ontology',
  'execution',
  'outputs',
  'configuration',
  'decisions',
] as const;

export const GuideReadSchema = z.strictObject({ topic: z.enum(guideTopics) });
export type GuideReadSchema = z.output<typeof GuideReadSchema>;

export const GuideSchema = z.strictObject({ topic: z.string(), summary: z.string(), content: z.string() });
export type GuideSchema = z.output<typeof GuideSchema>;

export const guides = {
  'guides.list': {
    summary: 'Discover the focused workflow guides without loading their texts.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    input: z.strictObject({}),
    reply: z.strictObject({ guides: z.array(GuideSchema.omit({ content: true })) }),
    errors: [],
    examples: ["ruruvevev call guides.list '{}'"],
  },
  'guides.read': {
    summary: 'Read one focused workflow guide when a step needs it.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    labels: ['Reading a workflow guide…', 'Workflow guide read', 'Could not read the workflow guide'],
    input: GuideReadSchema,
    reply: GuideSchema,
    errors: [],
    examples: [`ruruvevev call guides.read '{"topic":"agents"}'`],
  },
} as const satisfies Family;
