import { expect, onTestFinished, test, vi } from 'vitest';
import { fetchPage } from './fetch-page.js';
import { publicLookup } from './public-address.js';
import { serveTheWeb, type WebPage } from './web.fixture.js';

const pages: Record<string, WebPage> = {
  '/page': [
    200,
    { 'content-type': 'text/html; charset=utf-8' },
    '<head><title>T</title></head><h1>Fish &amp; chips</h1><script>steal()</script><p>One\n  line<br>two</p>',
  ],
  '/news': [200, { 'content-type': 'text/html' }, '<h1>News</h1><a href="more/1">More</a><a href="/page">Fish</a>'],
  '/long': [200, { 'content-type': 'text/plain' }, 'x'.repeat(30_001)],
  '/moved': [302, { location: '/page' }, ''],
  '/home': [302, { location: 'http://127.0.0.1/' }, ''],
  '/round': [302, { location: '/round' }, ''],
  '/missing': [404, {}, 'Nothing here.'],
  '/picture': [200, { 'content-type': 'image/png' }, 'x'],
};

async function useTheWeb(): Promise<void> {
  vi.stubEnv('http_proxy', await serveTheWeb(pages));
  onTestFinished(() => void vi.unstubAllEnvs());
}

test('reads pages as text, through the proxy of the environment', async () => {
  await useTheWeb();
  const page = 'Fish & chips\n\nOne line\ntwo';
  expect(await fetchPage('http://example.com/page')).toBe(page);
  expect(await fetchPage('http://example.com/moved')).toBe(page);
  const links = '- More http://example.com/more/1\n- Fish http://example.com/page';
  expect(await fetchPage('http://example.com/news')).toBe(`News\n\nMoreFish\n\nLinks:\n${links}`);
  expect(await fetchPage('http://example.com/long')).toMatch(/^x{30000}\n\n\[Cut: the page has 30001 characters\.\]$/);
});

test.each([
  ['http://example.com/missing', 'answered with the status 404.'],
  ['http://example.com/picture', 'is image/png, which is no text.'],
  ['http://example.com/round', 'leads from one redirect to the next.'],
  ['http://example.com/home', '127.0.0.1 is refused'],
])('tells why it cannot read %s', async (address, reason) => {
  await useTheWeb();
  await expect(fetchPage(address)).rejects.toThrow(reason);
});

test.each([
  'file:///etc/passwd',
  'example.com',
  'https://me:secret@example.com/',
  'http://localhost:3000/',
  'http://127.1/',
  'http://169.254.169.254/latest/meta-data',
  'http://[::1]/',
  'http://[::ffff:10.0.0.1]/',
])('refuses %s', async (address) => {
  await expect(fetchPage(address)).rejects.toThrow(/is no address of the public web|is refused/);
});

test('refuses a name that leads to this computer, whatever was found for it before', async () => {
  const found = new Promise((resolve) => publicLookup('localhost', { all: true }, resolve));
  expect(await found).toMatchObject({ message: expect.stringContaining('localhost is refused') });
});
