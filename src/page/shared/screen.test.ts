import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { part } from './parts.js';
import { lazily, loadEarly } from './screen.js';

test('what has been loaded early is drawn without waiting', async () => {
  const Part = lazily(async () => () => 'Here');
  const draw = () => renderToStaticMarkup(createElement(Part));
  expect(draw).toThrow('suspended');
  await loadEarly(Part);
  expect(draw()).toBe('Here');
});

test('a part of another screen can be loaded early too', async () => {
  const Part = part(async () => () => 'Here');
  const draw = () => renderToStaticMarkup(createElement(Part));
  expect(draw()).not.toContain('Here');
  await loadEarly(Part);
  expect(draw()).toContain('Here');
});
