import { expect, test } from 'vitest';
import { linesOfPage } from './pdf-page.js';

const letters = (str: string, x: number, width: number, hasEOL = false, y = 700) => ({
  ...{ str, width, hasEOL, height: 12, dir: '', fontName: '' },
  transform: [12, 0, 0, 12, x, y],
});

test('keeps Hebrew words together, whatever letters are bold, and apart from the numbers among them', () => {
  const sentence = [letters('החום ה', 528, 38), letters('מהיר', 500, 28), letters('11/11/2011', 434, 63)];
  const row = [letters('סכום', 528, 38), letters('2,500', 300, 30)];
  const lines = linesOfPage([...sentence, letters('.', 431, 3, true), ...row]).split('\n');
  expect(lines).toEqual(['החום המהיר 11/11/2011.', expect.stringMatching(/^ *סכום {2}2,500$/)]);
});

test.each([
  ['what was filled into a form', 'Net 50 700, 9.50 300 670, Sum 50 640, 11.40 200 640', ['Net', '9.50', 'Sum 11.40']],
  ['columns', 'They 50 700, Prices 300 696, sell. 50 689, rise. 300 685', ['They Prices', 'sell. rise.']],
  ['a tall bracket', 'ln 50 700, ( 64 716', ['ln(']],
])('finds the lines of %s, though no end is marked', (_, places, lines) => {
  const items = places.split(', ').map((place) => {
    const [text = '', x, y] = place.split(' ');
    return letters(text, Number(x), 6 * text.length, false, Number(y));
  });
  expect(
    linesOfPage(items)
      .split('\n')
      .map((line) => line.trim().replace(/ +/g, ' ')),
  ).toEqual(lines);
});
