import { expect, test } from 'vitest';
import type { AgentImportPreviewResultSchema } from '../../contracts/agents/bundles.js';
import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import { jsonBytes } from '../../contracts/request.js';
import { fitPreview } from './fit-preview.js';

const long = '\u0001'.repeat(1_000); // six bytes each as JSON
const many = <Row>(row: Row): Row[] => Array(100).fill(row);
const longest: AgentImportPreviewResultSchema = {
  digest: 'd',
  name: long.slice(0, 100),
  version: 3,
  connections: many({
    id: long,
    label: long,
    connectorId: long,
    capabilities: many(long),
    account: long,
    candidates: many({ id: 'i', label: 'Mine' }),
  }),
  plugins: many({ root: 'plugins/0', label: long, enabled: true, resolution: 'Copy' }),
  skills: many({ version: 'v', source: long, enabled: true }),
  bash: true,
  coding: { projectDirectory: `/${long}`, packages: many(long), skills: many(long), extensions: many(long) },
  inputs: many(long),
  ontologyAccess: 'read',
  notes: 'Notes. '.repeat(10_000),
};

test('whatever a bundle holds, its preview fits a reply and says what it leaves out', () => {
  const { notes, plugins } = fitPreview(longest);
  expect(jsonBytes(fitPreview(longest))).toBeLessThanOrEqual(JSON_PAYLOAD_BUDGET);
  expect(notes).toMatch(/^(Notes\. ){500}/);
  expect(notes).toContain(
    `Shortened to fit: this preview shows 1 of 100 connections, ${plugins.length} of 100 plugins,`,
  );
});

test('a preview that fits stays as it is', () => {
  const small = { ...longest, connections: [], plugins: [], skills: [], coding: null, inputs: [], notes: 'Notes' };
  expect(fitPreview(small)).toBe(small);
});
