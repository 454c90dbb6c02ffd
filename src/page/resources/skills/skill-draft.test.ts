import { expect, test } from 'vitest';
import { USER_LOGIN_CREDENTIAL_ID } from '../../../contracts/skills/skills.js';
import { draftOfUpdate, firstDraft, importRequest, isTooLong, type SkillDraft } from './skill-draft.js';

const entered = { name: ' gh ', purpose: ' Issues ', source: ' gh ', content: '# Manual', credentialId: '' };
const described = { name: 'gh', description: 'Issues', credentialId: null, synthesizeDescription: true };

test.each<[string, Partial<SkillDraft>, object]>([
  ['a folder alone, whatever was entered for others', { ...entered, method: 'folder' }, { source: ' gh ' }],
  ['a program without pasted text', { ...entered, method: 'cli' }, { source: ' gh ', ...described }],
  [
    'a document with its text',
    { ...entered, method: 'document' },
    { source: ' gh ', ...described, content: '# Manual' },
  ],
  [
    'nothing that is blank',
    { method: 'api', source: 'a', name: ' ', purpose: '\n', content: ' \n' },
    { source: 'a', credentialId: USER_LOGIN_CREDENTIAL_ID, synthesizeDescription: true },
  ],
])('the request names %s', (_case, draft, request) => {
  expect(importRequest({ ...firstDraft, ...draft })).toEqual({ method: draft.method, ...request });
});

test('an update is made as the skill was, and holds for the version that was seen', () => {
  const version = (digit: string, source: string) => ({
    ...{ version: digit.repeat(64), source, name: 'gh', description: '', createdAt: '', files: 1 },
  });
  const versions = [version('a', ''), version('b', 'cli:gh')];
  const skill = { id: '1', enabled: true, method: 'cli' as const, credentialId: 'c', versions, usedBy: [] };
  expect(importRequest(draftOfUpdate(firstDraft, skill), skill)).toEqual({
    ...{ source: 'cli:gh', method: 'cli', name: 'gh', credentialId: 'c', synthesizeDescription: true },
    ...{ id: '1', expectedVersion: 'b'.repeat(64) },
  });
});

test('a text is too long as soon as the whole request is, in bytes', () => {
  const request = (length: number) => importRequest({ ...firstDraft, method: 'api', content: 'é'.repeat(length) });
  expect([16_000, 16_384].map((length) => isTooLong(request(length)))).toEqual([false, true]);
});
