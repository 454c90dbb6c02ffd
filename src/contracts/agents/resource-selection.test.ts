import { expect, test } from 'vitest';
import { emptyResourceSelection, excludedResourceTools, selectedBindings } from './resource-selection.js';

const [A, B] = ['00000000-0000-4000-8000-00000000000a', '00000000-0000-4000-8000-00000000000b'];

test('a selection narrows the accounts and adds none', () => {
  const available = [
    { connectionId: A, capabilities: ['mail.read', 'mail.send'] },
    { connectionId: B, capabilities: ['gmail.read'] },
  ];
  const select = (connections: typeof available) =>
    selectedBindings(available, { ...emptyResourceSelection(), connections });
  expect(selectedBindings(available)).toEqual(available);
  expect(select([])).toEqual([]);
  expect(select([{ connectionId: A, capabilities: ['mail.send', 'gmail.read'] }])).toEqual([
    { connectionId: A, capabilities: ['mail.send'] },
  ]);
});

test('only the default tools can be left out', () => {
  const tools = ['read', 'ls', 'site_history_details'];
  expect(excludedResourceTools({ ...emptyResourceSelection(), tools })).toEqual([
    'write',
    'edit',
    'grep',
    'find',
    'ruruvevev',
    'write_output',
    'render_ui',
    'codemode',
  ]);
  expect(excludedResourceTools()).toEqual([]);
});
