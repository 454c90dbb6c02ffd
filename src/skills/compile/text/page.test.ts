import { expect, test } from 'vitest';
import { markdownOfPage } from './page.js';

test('a web page becomes the manual that people see there', () => {
  const page = `<!DOCTYPE html>
<html><head><title>Pumps</title><script>if (a < b) run('# no');</script></head><body>
<nav><a href="/">Home</a></nav><main><header><h1>The pump<a href="#pump">#</a></h1></header><p>Turn it <b>on</b>.</p>
<h3 id="x">Options</h3><ul><li>slow</li><li>fast</li></ul><pre><code>if on:
    run(1 &lt; 2)</code></pre></main><footer>(c)</footer></body></html>`;
  expect(markdownOfPage(page)).toBe(
    '# The pump\n\nTurn it on.\n\n### Options\n\n- slow\n\n- fast\n\n```\nif on:\n    run(1 < 2)\n```',
  );
  expect(markdownOfPage('# A text about <html> pages')).toBeUndefined();
});
