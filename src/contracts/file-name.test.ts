import { expect, test } from 'vitest';
import { fileName } from './file-name.js';

test('a file name never reads as another one, and stays as it is in languages from right to left', () => {
  expect(fileName('a\u202eb/bill\u202etxt.exe')).toBe('bill\ufffdtxt.exe');
  expect(fileName('\u2067דוח\u2069.txt')).toBe('\ufffdדוח\ufffd.txt');
  expect(fileName('דוח.txt')).toBe('דוח.txt');
});
