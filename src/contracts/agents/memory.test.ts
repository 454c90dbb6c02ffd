import { expect, test } from 'vitest';
import { GuidanceReadSchema } from './guidance.js';
import { MemoryReadSchema, MemorySaveSchema } from './memory.js';

const note = { agentId: 'a', key: 'daily-plan', expectedRevision: 0, sourceQuote: ' Remember it. ' };
const edit = { oldText: ' old ', newText: '' };

test('a note is trimmed, the pieces of an edit are not', () => {
  expect(MemorySaveSchema.parse({ ...note, text: ' New ' })).toEqual({
    ...note,
    sourceQuote: 'Remember it.',
    text: 'New',
  });
  expect(MemorySaveSchema.parse({ ...note, edits: [edit] }).edits).toEqual([edit]);
});

const oneOfThem = 'Supply text or unique literal edits, not both.';
test.each<[string, object, string]>([
  ['neither text nor edits', {}, oneOfThem],
  ['both', { text: 'x', edits: [edit] }, oneOfThem],
  ['a text of blanks', { text: '  ' }, 'text'],
  ['five edits', { edits: Array(5).fill(edit) }, 'edits'],
  ['an edit of nothing', { edits: [{ oldText: '', newText: 'x' }] }, 'oldText'],
  ['a key with a capital', { text: 'x', key: 'Notes' }, 'key'],
  ['a quote of 1,001 units', { text: 'x', sourceQuote: 'a'.repeat(1_001) }, 'sourceQuote'],
])('refuses %s', (_, fields, reason) => {
  expect(() => MemorySaveSchema.parse({ ...note, ...fields })).toThrow(reason);
});

test('memory takes longer agent ids than guidance', () => {
  const agentId = 'a'.repeat(120);
  expect(MemoryReadSchema.parse({ agentId })).toEqual({ agentId, offset: 0 });
  expect(() => GuidanceReadSchema.parse({ agentId })).toThrow('agentId');
});
