import { expect, test } from 'vitest';
import { markdownOfPage } from './page.js';

test('a web page becomes the manual that people see there', () => {
  const page = `<!DOCTYPE html>
<html><head><title>Pumps</title><script>if (a < b) run('# no');</script></head><body>
<nav><h2>Menu</h2><a href="/">Home</a></nav><aside><article>News</article></aside>
<main><header><h1>The pump<a href="#pump">#</a></h1></header><p>Turn it <b>on</b>.</p><nav><h2>Next</h2></nav>
<h3 id="x">Options</h3><ul><li><s>slow</s></li><li>fast</li></ul><pre><code>if on:
    run(1 &lt; 2)
</code></pre></main><p>Like us</p><footer>(c)</footer></body></html>`;
  const manual = 'Turn it on.\n\n### Options\n\n- ~~slow~~\n- fast\n\n```\nif on:\n    run(1 < 2)\n```';
  expect(markdownOfPage(page)).toBe(`# The pump\n\n${manual}`);
  expect(markdownOfPage(page.replace(/<h1.*<\/h1>/, ''))).toBe(`# Pumps\n\n${manual}`);
  expect(markdownOfPage('# A text about <html> pages')).toBeUndefined();
});

test.each(['<nav>', '<pre>', '<title ', '<!--', '<nav>x</nav>'])(
  'a page of nothing but %s takes no longer than others',
  (part) => {
    const started = performance.now();
    markdownOfPage(`<html>${part.repeat(2 ** 20 / part.length)}`);
    expect(performance.now() - started).toBeLessThan(20_000); // a quadratic search takes minutes
  },
);
