import { posix } from 'node:path';
import { expect, test } from 'vitest';
import { parse } from 'yaml';
import type { z } from 'zod';
import { SYSTEM_AGENT_IDS } from '../contracts/agents/agent.js';
import { AgentCreateSchema } from '../contracts/agents/agent-changes.js';
import { ResourceWriteSchema } from '../contracts/agents/resources.js';
import { UploadBeginSchema } from '../contracts/agents/uploads.js';
import { groupsOf, type OperationId, operationIds } from '../contracts/catalogue.js';
import { registry } from '../contracts/families.js';
import { EvaluationPlanSchema } from '../contracts/improvement/evaluation.js';
import { MAX_JSON_BYTES } from '../contracts/limits.js';
import { OntologySchemaInputSchema, OntologyTraverseInputSchema } from '../contracts/ontology/ontology-inputs.js';
import type { Operation } from '../contracts/operation.js';
import { builtinResources, guides } from './built-in-texts.js';

const resources = SYSTEM_AGENT_IDS.flatMap((agentId) =>
  [...(builtinResources(agentId) ?? [])].map(([path, text]) => ({ agentId, path, text })),
);
const resource = (agentId: string, path: string) => builtinResources(agentId)?.get(path) ?? '';
const guide = (topic: string) => guides.find((guide) => guide.topic === topic)?.content ?? '';
const everything = [...resources.map(({ text }) => text), ...guides.map(({ content }) => content)].join('\n');

test('agents are told only of operations that exist', () => {
  const known = new Set<string>(operationIds);
  const named = everything.matchAll(new RegExp(`\\b(?:${groupsOf(operationIds).join('|')})(?:\\.[a-zA-Z]+)+`, 'g'));
  const unknown = [...named].map(([id]) => id).filter((id) => !known.has(id));
  expect([...new Set(unknown)]).toEqual(['vopra.cli']); // stands for the group
});

/** Of operations whose family is not described yet: their input, as far as there is one. */
const awaited: { readonly [Id in OperationId]?: z.ZodType | null } = {
  'output.groups': null,
  'output.list': null,
  'output.read': null,
  'ontology.schema': OntologySchemaInputSchema,
};

test('inputs that agents send without looking them up are accepted', () => {
  const described = new Map<string, Operation>(registry.operations);
  const values: Record<string, string> = { agentId: 'dar-idovad', topic: 'agents', path: 'reports/week.md' };
  const ready = [...everything.matchAll(/`([\w.-]+)` `(\{.*?\})`/g)];
  expect(ready.length).toBeGreaterThan(0);
  for (const [, id = '', json = ''] of ready) {
    const schema = described.get(id)?.input ?? awaited[id as OperationId];
    expect(schema, id).toBeDefined();
    const input = JSON.parse(json, (key, value) => (value === '...' ? (values[key] ?? 'text') : value));
    expect(schema?.safeParse(input).error, id).toBeUndefined();
  }
});

test('limits are those that hold', () => {
  const bytes = MAX_JSON_BYTES.toLocaleString('en-US');
  expect(guide('discovery')).toContain(`at most ${bytes} bytes`);
  const curation = resource('knowledge-curator', 'skills/curate-workspace-ontology/SKILL.md');
  for (const text of [guide('outputs'), curation]) expect(text).toContain(`${MAX_JSON_BYTES / 1_024} KiB`);

  const letters = (count: number) => 'x'.repeat(count);
  const itself = (count: number) => count;
  const skills = resource('create-agent', 'skills/create-vopras-agent/skill-creation.md');
  const limits: [text: string, statement: string, limit: number, z.ZodType, (count: number) => unknown][] = [
    [guide('agents'), 'at most 4,000 characters', 4_000, AgentCreateSchema.shape.instructions, letters],
    [guide('agents'), 'above 3,000 characters', 3_000, ResourceWriteSchema.shape.content, letters],
    [skills, 'above 3,000 characters', 3_000, ResourceWriteSchema.shape.content, letters],
    [guide('agents'), 'up to 1 MiB', 1_048_576, UploadBeginSchema.shape.totalBytes, itself],
    [guide('ontology'), 'up to five steps', 5, OntologyTraverseInputSchema.shape.maxDepth, itself],
    [
      guide('evaluation'),
      'up to three cases',
      3,
      EvaluationPlanSchema.shape.caseIds,
      (n) => Array(n).fill('file-summary'),
    ],
  ];
  for (const [text, statement, limit, schema, value] of limits) {
    expect(text).toContain(statement);
    expect(
      [limit, limit + 1].map((count) => schema.safeParse(value(count)).success),
      statement,
    ).toEqual([true, false]);
  }
});

test('skills can be chosen, and every link leads to a text that the agent has', () => {
  for (const { agentId, path, text } of resources) {
    const folder = posix.dirname(path);
    for (const [, link = ''] of text.matchAll(/\]\(([^)]+)\)/g)) {
      expect(builtinResources(agentId)?.has(posix.join(folder, link)), `${path} -> ${link}`).toBe(true);
    }
    if (posix.basename(path) !== 'SKILL.md') continue;
    const [, header = ''] = /^---\r\n(name: .+\r\ndescription: .+)\r\n---\r\n/.exec(text) ?? [];
    expect(parse(header)).toEqual({ name: posix.basename(folder), description: expect.stringMatching(/^\S.*\.$/) });
  }
});

test('lines end as the readers of each text expect', () => {
  for (const { agentId, path, text } of resources) {
    const ends = new Set(text.match(/\r?\n/g));
    expect([...ends], `${agentId}/${path}`).toEqual([
      agentId === 'create-agent' && path === 'AGENTS.md' ? '\n' : '\r\n',
    ]);
  }
});

test('the curator reads the same rules on time and origin wherever it looks', () => {
  const [inInstructions, inSkill] = ['AGENTS.md', 'skills/curate-workspace-ontology/SKILL.md'].map((path) =>
    resource('knowledge-curator', path)
      .split(/^(?=## )/m)
      .at(-1),
  );
  expect(inInstructions).toMatch(/^## Historical time and execution provenance/);
  expect(inSkill).toBe(inInstructions);
});

test('guides come in their order, each as one plain paragraph that keeps to its budget of characters', () => {
  const budgets = {
    'global-resources': 1_731,
    'pi-coding': 2_340,
    connectors: 2_314,
    'connector-creation': 5_089,
    cache: 2_412,
    evaluation: 1_011,
    discovery: 674,
    agents: 4_381,
    ontology: 2_483,
    execution: 3_260,
    outputs: 2_136,
    configuration: 1_769,
    decisions: 1_044,
  };
  expect(guides.map(({ topic }) => topic)).toEqual(Object.keys(budgets));
  for (const { topic, summary, content } of guides) {
    expect(summary, topic).toMatch(/^[A-Z].{45,125}\.$/);
    expect(content, topic).toMatch(/^[^\r\n`*#|]{600,}\.$/);
    expect(content.length, topic).toBeLessThanOrEqual(budgets[topic]);
  }
});
