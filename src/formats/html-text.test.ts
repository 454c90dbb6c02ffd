import { expect, test } from 'vitest';
import { textOfHtml } from './html-text.js';

test.each([
  [
    'cells of a row',
    '<tr><td>2</td><td>500 GB disk</td><td align="right">1</td><td>299,00 EUR</td></tr>',
    '2\t500 GB disk\t1\t299,00 EUR',
  ],
  [
    'columns, where a cell is empty or the source stands on many lines',
    '<table>\n <tr>\n  <th></th>\n  <th>Jan</th>\n  <th>Feb</th>\n </tr>\n <tr>\n  <td>Pumps</td>\n  <td>&nbsp;</td>\n  <td><p>5</p></td>\n </tr>\n <tr><td colspan="2">Total</td><td>5</td></tr></table>',
    '\tJan\tFeb\nPumps\t\t5\nTotal\t\t5',
  ],
  [
    'columns beside cells of several rows, also around a table in a cell',
    '<table><tr><td rowspan="3">North</td><td>Jan</td><td>5</td></tr><tr><td rowspan="2">Feb<table><tr><td>x</td><td>y</td></tr></table></td><td>6</td></tr>' +
      '<tr><td>7</td></tr><tr><td>South</td><td>Jan</td><td>8</td></tr></table>',
    'North\tJan\t5\n\tFeb\n\nx\ty\n\n6\n\t\t7\nSouth\tJan\t8',
  ],
  ['cells that end without saying so', '<table><tr><td>2<td>500 GB<tr><td>1<td></table>New', '2\t500 GB\n1\n\nNew'],
  ['raised digits', 'Now <b>$19</b><sup>99</sup>, 10<sup>6</sup> m<sup>2</sup>', 'Now $19^99, 10^6 m2'],
  [
    'what counts no longer',
    '<del>299</del><ins>199</ins> EUR on <p style="text-decoration: line-through">Monday, <b>at two</b></p><s> </s>Tuesday',
    '~~299~~ 199 EUR on\n\n~~Monday, at two~~\n\nTuesday',
  ],
  ['lines', '<div>Hi</div><div>you</div><div><br></div><div>two<br></div>Bye', 'Hi\nyou\n\ntwo\nBye'],
  ['an example', 'Say\n this: <pre>\ndef a():\n    return 1 &lt; 2\n</pre>', 'Say this:\n\ndef a():\n    return 1 < 2'],
  ['a page whose head has no end', '<html><head><title>No</title><p>Fish &amp; chips', 'Fish & chips'],
])('keeps %s as people see them', (_, html, text) => {
  expect(textOfHtml(html)).toBe(text);
});

test('a page that takes long on purpose is left in time, and says so', () => {
  expect(textOfHtml(`Hello ${'<b>'.repeat(500_000)}you`)).toBe('Hello [The rest of this page cannot be read.]');
});
