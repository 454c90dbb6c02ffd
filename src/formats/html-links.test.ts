import { expect, test } from 'vitest';
import { linksOfHtml } from './html-links.js';

test('a page leads to others by the addresses behind its words', () => {
  const page = `
    <a href="#top">Top</a> <a name="here">Here</a> <a href="javascript:steal()">Run</a> <a href="mailto:a@b.example">Mail</a>
    <A class=x HREF='/news?a=1&amp;b=2'><b>Fish</b> &amp;
      chips</A> <a href="/news?a=1&b=2#more">again</a> <a href="//other.example/x"><img alt="Logo"></a>
    <script>"<a href='/script'>no</a>"</script> <a href="last">unclosed`;
  expect([...linksOfHtml(page, 'https://news.example/today/')]).toEqual([
    { words: 'Fish & chips', address: 'https://news.example/news?a=1&b=2' },
    { words: '', address: 'https://other.example/x' },
    { words: 'unclosed', address: 'https://news.example/today/last' },
  ]);
});
