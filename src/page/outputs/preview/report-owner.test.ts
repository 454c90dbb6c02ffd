import { expect, test } from 'vitest';
import { type OutputEntrySchema, REMOVED_OUTPUT_GROUP } from '../../../contracts/outputs/output-listing.js';
import { reportOwner } from './report-owner.js';

const by = (agentId: string | null) => ({ source: 'agent', agentId, executionId: null }) as const;
const listed = (path: string): OutputEntrySchema[] => [{ path, kind: 'file', bytes: 1, attribution: by('listed') }];

test.each<[string, Parameters<typeof reportOwner>, string | null]>([
  ['its author', ['a.md', { attribution: by('author') }, { group: 'g' }], 'author'],
  ['nobody, when the host knows none', ['agents/b/a.md', { attribution: null }, { group: 'g' }], null],
  ['whom the list names', ['a.md', {}, { entries: listed('a.md'), group: 'g' }], 'listed'],
  ['nobody, when it was kept of a removed agent', ['removed/x/a.md', {}, { group: 'g' }], null],
  ['the agent whose files are shown', ['a.md', undefined, { group: 'g' }], 'g'],
  ['whose folder it lies in', ['agents/b/a.md', {}, { group: REMOVED_OUTPUT_GROUP }], 'b'],
  ['nobody else', ['agents//a.md', {}], null],
])('a question about a report is for %s', (_, question, agentId) => {
  expect(reportOwner(...question)).toBe(agentId);
});
