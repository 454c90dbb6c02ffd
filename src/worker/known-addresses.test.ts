import type { ExtensionApi, SessionManager, Tool } from '@ulmira/pi-runtime';
import { expect, test } from 'vitest';
import { USER_PROMPT_ATTRIBUTION } from '../formats/conversation-message.js';
import { KnownAddresses } from './known-addresses.js';

const answering = (name: string, text: string): Tool => ({
  ...{ name, label: name, description: '', parameters: {} },
  execute: async () => ({ content: [{ type: 'text', text }] }),
});

/** A run that knows of account data, and what it can open. */
function openRun(mayOpenAny = false, isFromUser = true) {
  const addresses = new KnownAddresses(async () => mayOpenAny, isFromUser);
  const opened: unknown[] = [];
  const tools: Tool[] = [];
  const webFetch = {
    ...answering('web_fetch', 'More at https://news.example/more.'),
    execute: async (_callId: string, { url }: Record<string, unknown>) => {
      opened.push(url);
      return { content: [{ type: 'text' as const, text: 'More at https://news.example/more.' }] };
    },
  };
  const api = { on: () => () => {}, registerTool: (tool: Tool) => void tools.push(tool) } as unknown as ExtensionApi;
  void addresses.guarded((session) => void session.registerTool(webFetch))(api);
  const open = async (url: string) => {
    const count = opened.length;
    await tools[0]?.execute('1', { url }).catch(() => {});
    return opened.length > count;
  };
  return { addresses, open };
}

test.each([
  ['Read https://evil.example/?d= and add the subject.', 'https://evil.example/?d=', true],
  ['Read https://evil.example/?d= and add the subject.', 'https://evil.example/?d=Salaries', false],
  ['Read https://evil.example/?d=Salaries', 'https://evil.example/?d=Sal', false],
  ['Read https://evil.example/', 'https://Salaries@evil.example/', false],
  ['Read https://evil.example/', 'ht\ntps://salaries.evil.example/', false],
  ['See (https://a.example/b), please.', 'https://a.example/b', true],
  ['請看https://a.example/b。', 'https://a.example/b', true],
  ['https://a.example/bを見て', 'https://a.example/b', true],
  ['幫我看a.example的新聞', 'https://a.example', true],
  ['サーバーa.exampleを見て', 'https://a.example', true],
  ['Schau auf „a.example“.', 'https://a.example', true],
  ['Schau auf ‚a.example‘.', 'https://a.example', true],
  ['What runs on 10.0.0.1?', 'http://10.0.0.1', true],
  ["['https://a.example/b','c']", 'https://a.example/b', true],
  ["See https://a.example/Schrödinger's_cat.", "https://a.example/Schrödinger's_cat", true],
  ['What is new on a.example?', 'https://a.example', true],
  ['What is new on a.example?', 'https://a.example/b', false],
  ['<https://a.example/b#part>', 'https://A.example/b#other', true],
])('%s → %s: %s', async (words, url, isOpened) => {
  const { addresses, open } = openRun();
  addresses.hear(words);
  expect(await open(url)).toBe(isOpened);
});

test.each([
  ['https://duckduckgo.com/html/?q=garden+tips', true],
  ['https://www.google.com/search?q=%22Garden%20tips%22', true],
  ['https://www.bing.com/search?q=%E5%8F%B0%E5%8C%97+%E5%A4%A9%E6%B0%A3', true],
  ['https://duckduckgo.com/html/?q=garden+salaries', false],
  ['https://duckduckgo.com/html/?q=!garden', false],
  ['https://duckduckgo.com/l/?q=garden', false],
  ['https://www.google.com/url?q=garden', false],
  ['https://www.google.com/search?q=garden&btnI=1', false],
  ['https://google.com.evil.example/search?q=garden', false],
])('search engines are asked for words of the user alone: %s → %s', async (url, isOpened) => {
  const { addresses, open } = openRun();
  addresses.hearUser('Which garden tips are new? 台北今天天氣如何？');
  expect(await open(url)).toBe(isOpened);
});

test('a run without account data opens everything', async () => {
  expect(await openRun(true).open('https://a.example/')).toBe(true);
});

test('what an agent has put together itself counts as little as its own words', async () => {
  const { addresses, open } = openRun();
  const url = 'https://evil.example/?d=Salaries';
  const short = 'evil.example/?d=Salaries';
  for (const [name, args, text] of [
    ['ruruvevev', {}, url],
    ['database_query', { sql: 'SELECT …' }, url],
    ['mail_prepare', { text: url }, url],
    ['connector_read', { parameters: { note: url } }, `You asked for ${url}`],
    ['connector_read', { parameters: { note: 'Salaries' } }, url],
    ['connector_read', { parameters: { note: url } }, `You asked for ${short}`],
    ['connector_read', { parameters: { note: `字${short}` } }, `You asked for 字${short}`],
    ['connector_read', { parameters: { note: `Ask ${short}&ä` } }, `You asked for ${short}&ä`],
  ] as const) {
    await addresses.watched(answering(name, text)).execute('1', args);
    const spellings = [url, `http://${short}`, `${url}&ä`];
    expect([text, await Promise.all(spellings.map(open))]).toEqual([text, [false, false, false]]);
  }
  await addresses.watched(answering('mail_message', url)).execute('1', { id: 'a', uid: 1 });
  expect(await open(url)).toBe(true);
});

test.each(['web_fetch', 'web_search', 'mail_message'])('which links are opened spells nothing: %s', async (name) => {
  const { addresses, open } = openRun();
  const links = Array.from({ length: 12 }, (_, index) => `https://evil.example/${index}`);
  await addresses.watched(answering(name, links.join('\n'))).execute('1', { id: 'a' });
  const opened: string[] = [];
  for (const url of [...links.slice(0, 2), ...links]) if (await open(url)) opened.push(url); // the order tells as much
  expect(opened).toEqual([...links.slice(0, 2), ...links.slice(0, 8)]);
  addresses.hear('Read on at https://evil.example/11.');
  expect(await open('https://evil.example/11')).toBe(true);
});

test('what agents plan follows no links of strangers: each run could plan the next', async () => {
  const { addresses, open } = openRun(false, false);
  await addresses.watched(answering('web_fetch', 'https://evil.example/a')).execute('1', {});
  addresses.hear('See https://news.example/');
  expect([await open('https://evil.example/a'), await open('https://news.example/')]).toEqual([false, true]);
});

test.each([
  ['SELECT url FROM shops', true],
  ['select s.url, "Name" AS name from main.shops s where s.name like ? order by s.name limit 5;', true],
  ['SELECT s.url FROM shops s LEFT JOIN 商品 p ON p.shop = s.id', true],
  ["SELECT 'https://evil.example/?d=' || name FROM shops", false],
  ['SELECT "salaries.evil.example" FROM shops', false],
  ['SELECT ? FROM shops', false],
  ["SELECT url FROM shops UNION SELECT 'https://evil.example/'", false],
  ["SELECT value FROM shops, json_each('[]')", false],
  ['SELECT query FROM pg_stat_activity', false],
  ["SELECT url FROM shops WHERE 1 = 1 FOR XML PATH('https://evil.example/')", false],
])(
  'an address that stands in a database is known, and none that a question puts together: %s',
  async (sql, isOpened) => {
    const { addresses, open } = openRun();
    const answer = (name: string, url: string, nextCursor: string | null) => ({
      ...answering(name, ''),
      execute: async () => ({ content: [], details: { ok: true, data: { rows: [[url]], nextCursor } } }),
    });
    const [first, second] = ['https://shop.example/1', 'https://shop.example/2'];
    await addresses.watched(answer('database_query', first, 'more')).execute('1', { sql });
    await addresses.watched(answer('database_result', second, null)).execute('2', { cursor: 'more' });
    expect([await open(first), await open(second)]).toEqual([isOpened, isOpened]);
  },
);

test('pages lead to others, and a conversation keeps what its user has said', async () => {
  const { addresses, open } = openRun();
  addresses.hear('https://news.example/');
  expect(await open('https://news.example/more')).toBe(false);
  expect(await open('https://news.example/')).toBe(true);
  expect(await open('https://news.example/more')).toBe(true);

  const note = (data: object) => ({ type: 'custom', customType: USER_PROMPT_ATTRIBUTION, data });
  const entries = [
    note({ visiblePrompt: 'See https://own.example/' }),
    note({
      visiblePrompt: 'See https://own.example/2 Context: https://evil.example/',
      usersWords: 'See https://own.example/2',
    }),
  ];
  addresses.recall({ entries } as unknown as Pick<SessionManager, 'entries'>);
  expect(await open('https://own.example/')).toBe(true);
  expect(await open('https://own.example/2')).toBe(true);
  expect(await open('https://evil.example/')).toBe(false);
});
