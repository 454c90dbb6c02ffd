import { expect, test } from 'vitest';
import { readAddress } from './window-address.js';

test.each([
  ['', { kind: 'main' }, 'system'],
  ['#desktopLock&uiLanguage=zh-TW', { kind: 'lock', unlock: true }, 'zh-TW'],
  ['#desktopSecurity&uiLanguage=fr', { kind: 'lock', unlock: false }, 'system'],
  ['#desktopSecurityAndMore', { kind: 'lock', unlock: false }, 'system'],
  ['#desktopLock&outputPreview=a.md', { kind: 'lock', unlock: true }, 'system'],
  [
    '#outputPreview=agents%2Fa1%2Fmy+report.ui.json&uiLanguage=en',
    { kind: 'preview', path: 'agents/a1/my report.ui.json' },
    'en',
  ],
  ['#outputPreview=&uiLanguage=en', { kind: 'main' }, 'en'],
])('%s', (hash, view, language) => {
  expect(readAddress(hash)).toEqual({ view, language });
});
