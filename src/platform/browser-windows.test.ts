import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AppWindow } from './desktop.js';
import { freePort } from './free-port.fixture.js';
import { Lab } from './lab.fixture.js';

// `ruravo` is the bridge, as the page of the lab has it.
declare const ruravo: {
  ask(...args: unknown[]): Promise<unknown>;
  onNews(listener: (news: unknown) => void): () => void;
};

let lab: Lab;
let main: AppWindow;
const asked: string[] = [];
const debugPort = await freePort();
beforeAll(async () => {
  const outside = ({ href }: URL) => void asked.push(href);
  lab = await Lab.open({ debugPort, outside });
  main = await lab.window('main');
});
afterAll(() => lab.close());

test('the page finds one object, and nothing of the way behind it', async () => {
  const look = () => {
    const frame = document.body.appendChild(document.createElement('iframe'));
    const names = [window, frame.contentWindow].flatMap((scope) => Object.getOwnPropertyNames(scope));
    frame.remove();
    return names.filter((name) => name.includes('ruravo'));
  };
  expect(await lab.run(main, look)).toEqual(['ruravo', 'ruravo']);
  await lab.leave(main);
  expect(await lab.run(main, look)).toEqual(['ruravo', 'ruravo']);
});

test('calls arrive with their window and frame, and each gets its own answer', async () => {
  lab.answer = async (asked) => {
    if (asked === 'fail') throw new Error('refused');
    return asked;
  };
  const other = await lab.window('other', '#outputPreview=a%2Fb&uiLanguage=en');
  const strange = JSON.parse('{"__proto__": 1, "text": "</script>\\u2028\\u0000😀"}');
  const answers = await lab.run(
    other,
    async (value) => {
      const frame = document.body.appendChild(document.createElement('iframe'));
      const embedded = (frame.contentWindow as unknown as typeof globalThis & { ruravo: typeof ruravo }).ruravo;
      const failed = ruravo.ask('fail').catch((error: Error) => error.message);
      return [location.hash, ...(await Promise.all([ruravo.ask(value), failed, embedded.ask('embedded')]))];
    },
    strange,
  );
  expect(JSON.stringify(answers)).toBe(
    JSON.stringify(['#outputPreview=a%2Fb&uiLanguage=en', strange, 'refused', 'embedded']),
  );
  expect(lab.calls.map(({ window, topFrame, args }) => [window === other, topFrame, args[0]])).toEqual([
    [true, true, 'fail'],
    [true, true, strange],
    [true, false, 'embedded'],
  ]);
  await other.close();
  await vi.waitFor(() => expect(lab.windows.all).toEqual([main]));
});

test('an answer that comes after a reload is not taken for that of a new call', async () => {
  let late = () => {};
  lab.answer = async (asked) => {
    if (asked === 'before') await new Promise<void>((resolve) => (late = resolve));
    if (asked !== 'after') return asked;
    late();
    return wait(100, asked);
  };
  await lab.leave(main);
  await lab.leave(main, () => {
    void ruravo.ask('before');
    location.reload();
  });
  expect(await lab.run(main, () => ruravo.ask('after'))).toBe('after');
});

test('events reach every listener, in order, until it is removed', async () => {
  await lab.run(main, () => {
    const heard: unknown[] = [];
    Reflect.set(window, 'heard', heard);
    const listener = (news: unknown) => void heard.push(news);
    ruravo.onNews(() => {
      throw new Error('a listener that fails');
    });
    const end = ruravo.onNews(listener);
    ruravo.onNews((news) => {
      heard.push(`second ${news}`);
      if (news === 2) end();
    });
  });
  for (const news of [1, 2, 3]) await main.send('onNews', news);
  expect(await lab.run(main, () => Reflect.get(window, 'heard'))).toEqual([1, 'second 1', 2, 'second 2', 'second 3']);
});

test('only the host opens windows, and the page stays', async () => {
  lab.addresses.length = 0;
  await lab.run(main, () => {
    document.body.insertAdjacentHTML(
      'beforeend',
      `<a id="blank" target="_blank" href="https://pages.invalid/blank">a</a>
       <a id="plain" href="https://pages.invalid/plain">b</a>
       <a id="own" target="_blank" href="/#outputPreview=written-by-a-model">c</a>`,
    );
    const link = (id: string) => document.getElementById(id) as HTMLAnchorElement;
    link('blank').click();
    link('own').click();
    link('plain').dispatchEvent(new MouseEvent('click', { ctrlKey: true, bubbles: true, cancelable: true }));
    window.open('/#outputPreview=report', '_blank');
    link('plain').click();
  });
  expect(lab.addresses).toEqual([
    'https://pages.invalid/blank',
    'https://pages.invalid/plain',
    'https://lab.invalid/#outputPreview=report',
  ]);
  const stay = async (address: string) => {
    location.href = address;
    await new Promise((resolve) => setTimeout(resolve, 100));
    return location.href;
  };
  for (const address of ['https://pages.invalid/', '/lab.js', '/?other', 'file:///etc/passwd']) {
    expect(await lab.run(main, stay, address)).toBe('https://lab.invalid/');
  }
  // The browser allows these to any page; the window brings its own back.
  for (const empty of [true, false]) {
    const leave = (blank: boolean) => {
      location.href = blank ? 'about:blank' : URL.createObjectURL(new Blob(['x'], { type: 'text/html' }));
    };
    await lab.leave(main, leave, empty);
  }
  expect(lab.windows.all).toEqual([main]);
});

test('images from outside go by the rule of the host, and nothing else is loaded', async () => {
  asked.length = 0;
  const refused = await lab.run(main, async () => {
    new Image().src = 'https://tiles.invalid/page.png';
    const frame = document.createElement('iframe');
    frame.sandbox.add('allow-popups');
    frame.srcdoc = '<img src="https://tiles.invalid/frame.png">';
    document.body.append(frame);
    const fetched = fetch('https://tiles.invalid/fetch').then(() => 'loaded', String);
    const socket = new Promise((resolve) => {
      new WebSocket('wss://tiles.invalid/socket').onerror = () => resolve('failed');
    });
    return Promise.all([fetched, socket]);
  });
  expect(refused).toEqual(['TypeError: Failed to fetch', 'failed']);
  await vi.waitFor(() => {
    // The browser may ask twice.
    expect(new Set(asked)).toEqual(new Set(['https://tiles.invalid/frame.png', 'https://tiles.invalid/page.png']));
  });
});

test('the page gets its own files and nothing beside them, and shows images that it made itself', async () => {
  const look = async () => {
    const paths = ['/lab.js', '/missing.js', '/a//b', '/%E0%A4', '/..%2f..%2fetc%2fpasswd', '/profile'];
    const statuses = await Promise.all(paths.map(async (path) => (await fetch(path)).status));
    const picture = new Blob(['<svg xmlns="http://www.w3.org/2000/svg"/>'], { type: 'image/svg+xml' });
    const image = new Image();
    image.src = URL.createObjectURL(picture);
    await image.decode();
    return statuses;
  };
  expect(await lab.run(main, look)).toEqual([200, 404, 404, 404, 404, 404]);
});

test('keys and right clicks bring nothing of the browser that is out of place in an application', async () => {
  const passed = await lab.run(main, () => {
    document.body.innerHTML = '<h1>Title</h1><p>Text</p><a href="https://pages.invalid/">Link</a><textarea></textarea>';
    const passes = (selector: string, event: Event) => document.querySelector(selector)?.dispatchEvent(event);
    const click = () => new MouseEvent('contextmenu', { bubbles: true, cancelable: true, composed: true });
    const key = (key: string) => new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true, cancelable: true });
    const clicks = ['h1', 'a', 'textarea'].map((selector) => passes(selector, click()));
    getSelection()?.selectAllChildren(document.querySelector('p') as Node);
    const keys = ['s', 'p', 'a'].map((name) => passes('h1', key(name)));
    location.hash = '#outputPreview=a.md';
    return [...clicks, passes('p', click()), ...keys, passes('h1', key('p'))];
  });
  expect(passed).toEqual([false, true, true, true, false, false, true, true]);
});

test('what is concealed stays hidden over a reload, until it is shown again', async () => {
  const look = () => {
    const heading = document.querySelector('h1') as HTMLElement;
    heading.style.visibility = 'visible';
    return getComputedStyle(heading).visibility;
  };
  await main.conceal(true);
  expect(await lab.run(main, look)).toBe('hidden');
  await lab.leave(main);
  expect(await lab.run(main, look)).toBe('hidden');
  await main.conceal(false);
  expect(await lab.run(main, look)).toBe('visible');
  await lab.leave(main);
  expect(await lab.run(main, look)).toBe('visible');
});

test('whoever was writing when the page was concealed goes on there', async () => {
  await lab.run(main, () => {
    document.body.innerHTML = '<input id="field">';
    document.getElementById('field')?.focus();
  });
  await main.conceal(true);
  await vi.waitFor(async () => expect(await lab.run(main, () => document.activeElement?.id)).toBe(''));
  await main.conceal(false);
  expect(await lab.run(main, () => document.activeElement?.id)).toBe('field');
});

test('a page whose process has died comes back', async () => {
  const driver = await chromium.connectOverCDP(`http://127.0.0.1:${debugPort}`);
  const [page] = driver.contexts()[0]?.pages() ?? [];
  if (!page) throw new Error('The port shows no page.');
  const session = await page.context().newCDPSession(page);
  await session.send('Page.crash').catch(() => {}); // nobody is left to answer
  const title = () => Promise.race([lab.run(main, () => document.title), wait(500)]);
  await vi.waitFor(async () => expect(await title()).toBe('Lab'));
  await driver.close();
});

test('a click in a frame without scripts asks the host too, and the debugging port serves whoever drives the page', async () => {
  const driver = await chromium.connectOverCDP(`http://127.0.0.1:${debugPort}`);
  const [page] = driver.contexts()[0]?.pages() ?? [];
  if (!page) throw new Error('The port shows no page.');
  await page.evaluate(() => {
    const frame = document.createElement('iframe');
    frame.title = 'report';
    frame.sandbox.add('allow-popups', 'allow-popups-to-escape-sandbox');
    frame.srcdoc = '<a target="_blank" href="https://pages.invalid/source">Source</a>';
    document.body.prepend(frame);
  });
  lab.addresses.length = 0;
  await page.frameLocator('[title=report]').getByText('Source').click();
  await vi.waitFor(() => expect(lab.addresses).toEqual(['https://pages.invalid/source']));
  expect(page.context().pages()).toHaveLength(1);
  await driver.close();
});
