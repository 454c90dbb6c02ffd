import { expect, test } from 'vitest';
import { documentText } from '../formats/documents/document-text.js';
import { printPdf } from './pdf.js';

test('a text is printed as it stands: without its scripts, and with images that are too long for an address', async () => {
  const image = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"><!--${'x'.repeat(3_000_000)}--></svg>`;
  const html = `<!doctype html><title>報告</title><h1 style="break-after: page">One</h1><h1>Two</h1>
    <img src='${image}'><img src="https://example.com/tracker.png">
    <script>document.body.innerHTML = '<h1 style="break-after: page">More</h1>'.repeat(9)</script>`;
  const pdf = Buffer.from(await printPdf(Buffer.from(html))).toString('latin1');
  expect(pdf.slice(0, 5)).toBe('%PDF-');
  expect(pdf.match(/\/Type\s*\/Page\b/g)).toHaveLength(2);
  expect(pdf).toMatch(/\/MediaBox\s*\[0 0 59\d(\.\d+)? 84\d/); // A4
});

test('what is too wide for the paper is made smaller, and not cut off', async () => {
  const cells = Array.from({ length: 20 }, (_, month) => `<td>${month + 1},234,567.89</td>`);
  const pdf = await printPdf(Buffer.from(`<table><tr>${cells.join('')}</tr></table>`));
  expect(await documentText(pdf)).toMatch(/\b20,234,567\.89$/);
});
