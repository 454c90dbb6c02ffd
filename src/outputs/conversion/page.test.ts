import { expect, test } from 'vitest';
import { documentText } from '../../formats/documents/document-text.js';
import { printPdf } from '../../platform/pdf.js';
import { reportHtml } from './page.js';

const source = {
  name: 'a/<q3> & "x".md',
  text: '',
  images: [{ name: 'a.png', mimeType: 'image/png' as const, data: 'iVBORw0KGgo=' }],
};
const bodyOf = (html: string) =>
  /<body dir="auto">\n(.*)\n<footer>/s.exec(reportHtml(`<body>.${html}</body>`, source))?.[1];

test.each([
  ['<h1 class="a" id="b" onclick="alert(1)">Q3</h1>', '<h1>Q3</h1>'],
  ['<script>alert(1)</script><SCRIPT src="https://a.b"></SCRIPT><style>*{}</style><textarea>no</textarea>', ''],
  [
    '<svg onload="alert(1)"><script>alert(2)</script></svg><form action="https://a.b">in <b>form</b></form>',
    'in <b>form</b>',
  ],
  ['<iframe src="https://a.b"></iframe><base href="https://a.b"><meta http-equiv="refresh" content="0">', ''],
  ['<noscript><p title="</noscript><img src=x onerror=alert(1)>">', '<p></p>'],
  ['<img src="{{asset:0}}" onerror="x" srcset="a 2x">', '<img src="data:image/png;base64,iVBORw0KGgo=" />'],
  ['<img src="{{asset:1}}" alt="">', '<img src="" alt="" />'],
  ['<img src="https://a.b/c.png"><img src="data:text/html,x"><img src="file:///c">', '<img src="" />'.repeat(3)],
  [
    '<a href="javascript:alert(1)">a</a><a href="java&#9;script:x">b</a><a href="data:text/html,x">c</a>',
    '<a>a</a><a>b</a><a>c</a>',
  ],
  ['<ul><li>א</li></ul><p dir="rtl">ב</p>', '<ul dir="auto"><li>א</li></ul><p dir="rtl">ב</p>'],
  [
    '<del>299</del> 199, <strike>99</strike> 89, <span style="text-decoration: line-through">9</span> <span>8</span>',
    '<s>299</s> 199, <s>99</s> 89, <s>9</s> <span>8</span>',
  ],
  ['<a href="//a.b">a</a><a href="mailto:a@b.c" target="_top">b</a>', '<a>a</a><a href="mailto:a@b.c">b</a>'],
  [
    '<p style="color:#123;width:calc(50% - 2px);position:fixed">a</p>',
    '<p style="color:#123;width:calc(50% - 2px)">a</p>',
  ],
  ['<p style="background-color:url(https://a.b);background:url(x);color:&quot;;&quot;">a</p>', '<p>a</p>'],
])('%s is cleaned', (html, cleaned) => {
  expect(bodyOf(html)).toBe(`.${cleaned}`);
});

test('the page names its source and forbids itself to load anything', () => {
  const page = reportHtml('<p>Good</p>', source);
  expect(page).toContain('<title>a/&lt;q3&gt; &amp; &quot;x&quot;.md</title>');
  expect(page).toContain(`content="default-src 'none'; style-src 'unsafe-inline'; img-src data:;`);
});

test('a long line of code is broken in print: on one line, it would make the whole report tiny', async () => {
  const page = reportHtml(`<body><pre style="white-space: pre">${'word '.repeat(200)}</pre></body>`, source);
  const text = await documentText(await printPdf(Buffer.from(page)));
  expect(text?.match(/^word.*/gm)?.length).toBeGreaterThan(10);
});

test.each(['<body><img src="https://a.b/c.png"></body>', '<body><script>1</script> &nbsp;</body>'])(
  '%s leaves nothing to read',
  (html) => {
    expect(() => reportHtml(html, source)).toThrow('The conversion produced an empty report.');
  },
);
