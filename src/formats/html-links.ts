import { readPage } from './html-text.js';

export interface HtmlLink {
  readonly words: string;
  readonly address: string;
}

/** Where a page leads to, in its own order and each address once. `base` is the page's own address. */
export function* linksOfHtml(html: string, base: string): Generator<HtmlLink> {
  const seen = new Set([withoutPlace(new URL(base))]);
  for (const { words, target } of anchorsOf(html)) {
    if (!URL.canParse(target, base)) continue;
    const address = withoutPlace(new URL(target, base));
    if (!/^https?:/.test(address) || seen.has(address)) continue;
    seen.add(address);
    yield { words: words.replace(/\s+/g, ' ').trim(), address };
  }
}

function anchorsOf(html: string) {
  const anchors: { target: string; words: string }[] = [];
  let isOpen = false;
  readPage(html, {
    open(element, { href: target } = {}) {
      if (element !== 'a' || target === undefined) return;
      anchors.push({ target, words: '' });
      isOpen = true;
    },
    close(element) {
      if (element === 'a') isOpen = false;
    },
    write(words) {
      const last = anchors.at(-1);
      if (isOpen && last) last.words += words;
    },
  });
  return anchors;
}

function withoutPlace(url: URL): string {
  url.hash = '';
  return url.href;
}
