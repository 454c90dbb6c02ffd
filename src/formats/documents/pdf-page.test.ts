import { expect, test } from 'vitest';
import { linesOfPage } from './pdf-page.js';

const letters = (str: string, x: number, width: number, hasEOL = false) => ({
  ...{ str, width, hasEOL, height: 12, dir: '', fontName: '' },
  transform: [12, 0, 0, 12, x, 700],
});

test('keeps Hebrew words together, whatever letters are bold, and apart from the numbers among them', () => {
  const sentence = [letters('החום ה', 528, 38), letters('מהיר', 500, 28), letters('11/11/2011', 434, 63)];
  const row = [letters('סכום', 528, 38), letters('2,500', 300, 30)];
  const lines = linesOfPage([...sentence, letters('.', 431, 3, true), ...row]).split('\n');
  expect(lines).toEqual(['החום המהיר 11/11/2011.', expect.stringMatching(/^ *סכום {2}2,500$/)]);
});
