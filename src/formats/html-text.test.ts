import { expect, test } from 'vitest';
import { textOfHtml } from './html-text.js';

test('keeps the cells of a table apart, as numbers stand in them', () => {
  const row = '<tr><td>2</td><td>500 GB disk</td><td align="right">1</td><td>299,00 EUR</td></tr>';
  expect(textOfHtml(`<table><tr><th>Qty</th><th>Item</th></tr>${row}</table>`)).toBe(
    'Qty\tItem\n\n2\t500 GB disk\t1\t299,00 EUR',
  );
  expect(textOfHtml('<table><tr><td>2<td><td>500 GB<tr><td>1</table>')).toBe('2\t500 GB\n1');
  expect(textOfHtml('<table>\n <tr>\n  <td>2</td>\n  <td><p>500</p></td>\n </tr></table>')).toBe('2\n\n500');
});

test('joins no raised digits to the number before them', () => {
  expect(textOfHtml('Now <b>$19</b><sup>99</sup>, 10<sup>6</sup> m<sup>2</sup>')).toBe('Now $19^99, 10^6 m2');
});
