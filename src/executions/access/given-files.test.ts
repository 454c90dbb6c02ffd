import { expect, test } from 'vitest';
import { agentContext } from '../scripted-worker.fixture.js';
import { isGiven } from './given-files.js';

const given = { actsForUser: true, inputs: ['/data/logs'] };

test.each([
  ['/data/logs/a.log', { ...given, actsForUser: false }, true],
  ['/data/notes.txt', { ...given, usersWords: 'Sum up /data/notes.txt.' }, true],
  ['/data/notes.txt', { ...given, usersWords: '請看notes.txt。' }, true],
  ['/data/notes.txt', { ...given, usersWords: 'Sum up my-notes.txt and notes.txt.log.' }, false],
  ['/data/notes.txt', { ...given, usersWords: 'Sum up notes.txt.', actsForUser: false }, false],
  ['/data/notes.txt', { plannedWords: 'Sum up notes.txt every day.' }, true],
  ['/data/notes.txt', given, false],
  ['/data/a', { ...given, usersWords: 'Take a look. Then a break.' }, false],
  ['/data/Notes', { ...given, usersWords: 'Read NOTES/today.txt and notes.' }, true],
  ['/data/notes', { ...given, usersWords: 'Read notes/today.txt.' }, false],
])('%s, %j: %s', (file, context, expected) => {
  expect(isGiven(agentContext(context), file)).toBe(expected);
});
