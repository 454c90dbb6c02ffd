import { expect, test } from 'vitest';
import { ReportPage } from '../reports/open-report.fixture.js';

const html = `<title>T</title><base href="https://evil.example/"><meta http-equiv="refresh" content="0;url=https://evil.example/">
<style>p { color: rgb(1, 2, 3) }</style>
<script>document.body.textContent = 'ran'</script>
<p onclick="alert(1)" style="margin: 1px">Text</p>
<form action="https://evil.example/"><input name="password"></form>
<template><img src="x" onerror="alert(1)"></template>
<svg><a href="https://drawn.example/" xlink:href="https://drawn.example/"><text>drawn</text></a></svg>
<a href="HTTPS://Ok.example/a" ping="https://evil.example/" target="_top">good</a>
<a href="/relative">relative</a> <a href="javascript:alert(1)">program</a> <a href="https://a:b@c.example/">secret</a>`;

test('a foreign page keeps its looks and its links of the web, and nothing that acts', async () => {
  const { page } = await ReportPage.open(html, { path: 'a.html', mayFail: true });
  const frame = page.locator('iframe');
  expect(await frame.getAttribute('sandbox')).toBe('allow-popups allow-popups-to-escape-sandbox');
  const shown = (await frame.getAttribute('srcdoc')) ?? '';
  expect(shown).toMatch(
    /^<!doctype html><html><head><meta http-equiv="Content-Security-Policy" content="default-src 'none'/,
  );
  expect(shown).toContain('<p style="margin: 1px">Text</p>');
  expect(shown).toContain('<a href="https://ok.example/a" target="_blank" rel="noopener noreferrer">good</a>');
  expect(shown).toMatch(/<svg><a><text>drawn.*<a>relative<\/a> <a>program<\/a> <a>secret<\/a>/s);
  expect(shown).not.toMatch(/evil|script>|alert|password|refresh/);

  const text = frame.contentFrame().getByText('Text');
  expect(await text.evaluate((element) => getComputedStyle(element).color)).toBe('rgb(1, 2, 3)');
  const window = page.context().waitForEvent('page');
  const address = page.context().waitForEvent('request', (request) => request.url() === 'https://ok.example/a');
  await frame.contentFrame().getByText('good').click();
  await Promise.all([window, address]);
});
