import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { catalogues, zhTW } from './zh-tw/index.js';

const folder = resolve(import.meta.dirname, '../..');
const literal = /'(?:[^'\\\n]|\\.)*'|"(?:[^"\\\n]|\\.)*"|`[^`]*`/g;
const unquote = (text: string) => text.slice(1, -1).replace(/\\(.)/g, '$1');

/** The texts that a call of `t` or `phrase` names in its first argument, also behind a condition. */
function textsIn(source: string): string[] {
  return [...source.matchAll(/(?<![\w.])(?:t|phrase)\(/g)].flatMap(({ index, 0: call }) => {
    const argument = firstArgument(source.slice(index + call.length));
    return (argument.match(literal) ?? []).map(unquote);
  });
}

function firstArgument(rest: string): string {
  let depth = 0;
  for (const { 0: token, index } of rest.matchAll(new RegExp(`${literal.source}|[(){}\\[\\],]`, 'g'))) {
    if (depth === 0 && /^[),]$/.test(token)) return rest.slice(0, index);
    if (/^[([{]$/.test(token)) depth++;
    if (/^[)\]}]$/.test(token)) depth--;
  }
  return rest;
}

const placeholders = (text: string) => (text.match(/\{[^{}]*\}/g) ?? []).sort();

test('every text of the page has its translation', () => {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  const sources = files.filter((file) => /(?<!\.test)\.tsx?$/.test(file));
  const missing = sources.flatMap((file) =>
    textsIn(readFileSync(join(folder, file), 'utf8'))
      .filter((text) => !zhTW.has(text))
      .map((text) => `${file}: ${text}`),
  );
  expect(missing).toEqual([]);
});

test('the scanner finds what a call names, and nothing beside it', () => {
  const source = `t('One'); t(ready ? "It's two" : 'Three', { v0: 'not this' }); format('nor this'); phrase(
    'Four, (five)',
  )`;
  expect(textsIn(source)).toEqual(['One', "It's two", 'Three', 'Four, (five)']);
});

test('translations fill the same placeholders, are never empty but for the plural, and occur once', () => {
  const faulty = [...zhTW].filter(
    ([english, chinese]) =>
      (chinese === '') !== (english === 's') || `${placeholders(english)}` !== `${placeholders(chinese)}`,
  );
  expect(faulty).toEqual([]);
  expect(zhTW.size).toBe(catalogues.reduce((sum, catalogue) => sum + Object.keys(catalogue).length, 0));
});
