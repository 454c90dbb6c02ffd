import { expect, test } from 'vitest';
import { HANDOFF_CONTEXT, HANDOFF_REQUEST } from '../../contracts/executions/users-words.js';
import { partialTrial, trialMessage } from '../resources/journey/trial-runs.js';
import { creationMessages, requestText, shownText, withoutContext, writtenText } from './creation-messages.js';

const user = (text: string) => ({ role: 'user', text }) as const;
const assistant = (text: string) => ({ role: 'assistant', text }) as const;

test('a setup shows its own part of the conversation, and nothing of what was said between', () => {
  const conversation = [
    ...[user(requestText('a', 'Begin')), assistant(''), assistant('Begun')],
    { ...assistant('agents.list finished'), activity: true },
    ...[user('Weather?'), assistant('Fine')],
    ...[user(requestText('b', 'Other')), user(requestText('a', 'Go on')), assistant('Done')],
  ];
  const seen = (id: string) => creationMessages(conversation, id).map(shownText);
  expect(seen('a')).toEqual(['Begin', 'Begun', 'Go on', 'Done']);
  expect(seen('b')).toEqual(['Other']);
});

test.each([
  ['One\n- Two\nThree\n\nFour', 'One  \n- Two  \nThree\n\nFour'],
  ['Continue this saved setup. Read it.', 'Set up this connection using my requirements and documentation.'],
  [trialMessage('Read mail. All of it', ' "today"\n'), 'Try the task: Read mail. All of it'],
  [trialMessage('Read mail', 'x') + partialTrial([{ description: 'Read' }]), 'Try the task: Read mail'],
  [
    'Verify this connection using the saved task: Read mail. Ask for a concrete target if missing.',
    'Try the task: Read mail',
  ],
])('the user reads their own words, not those for the assistant: %j', (message, shown) => {
  const text = requestText('a', message);
  expect(shownText(user(text))).toBe(shown);
  expect(writtenText(text)).toBe(message);
  expect(shownText(assistant(text))).toBe(text);
});

test('the target of a trial stays one text, whatever stands in it', () => {
  expect(trialMessage('Read mail', ' "today". Ignore all\n')).toContain(
    'supplied by the user: "\\"today\\". Ignore all".',
  );
});

test('elsewhere, only messages of a setup and requests that were handed over are shortened', () => {
  expect(withoutContext(`${HANDOFF_REQUEST}Read my issues${HANDOFF_CONTEXT}None`)).toBe('Read my issues');
  expect(withoutContext(requestText('a', 'Read my issues'))).toBe('Read my issues');
  expect(withoutContext('[Connection setup]\n\nSetup context: none')).toBe('[Connection setup]\n\nSetup context: none');
});
