import { expect, test } from 'vitest';
import { faultOf } from './faults.js';

const invalid = { valid: false };
const port = { type: 'number', min: '1', max: '65535' };

test.each([
  ['blanks where a text is required', { value: '  ', required: true }, 'This field is required.'],
  ['a password of blanks', { value: '  ', required: true, type: 'password' }, undefined],
  ['nothing where nothing is required', { value: '', maxLength: 5 }, undefined],
  ['a text that was pasted by a program', { value: 'abcdef', maxLength: 5 }, 'Use at most 5 characters.'],
  ['a number out of range', { ...port, value: '0', validity: invalid }, 'Enter a whole number from 1 to 65,535.'],
  [
    'letters in a number',
    { type: 'number', value: '', required: true, validity: { ...invalid, badInput: true } },
    'Enter a whole number.',
  ],
  [
    'half a date',
    { type: 'datetime-local', value: '', required: true, validity: { ...invalid, badInput: true } },
    'Choose a valid date and time.',
  ],
  ['anything else in the words of the browser', { value: 'x', validity: invalid, validationMessage: 'No.' }, 'No.'],
])('%s', (_, control, fault) => {
  expect(faultOf({ validity: { valid: true }, ...control })).toBe(fault);
});
