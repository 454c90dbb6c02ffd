import { expect, test } from 'vitest';
import {
  emptyResourceSelection,
  excludedResourceTools,
  HISTORY_RESOURCE_TOOLS,
  selectedBindings,
  toolsWithSkill,
} from './resource-selection.js';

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

test('what a selection leaves out is left out, and without one nothing is', () => {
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
    'site_history_overview',
    'syslog_review_batch',
    'syslog_save_batch',
  ]);
  expect(excludedResourceTools()).toEqual([]);
});

test('the tools of a skill come and go with it', () => {
  const given = toolsWithSkill(['read', 'site_history_details'], 'query-site-history', true);
  expect(given).toEqual(['read', ...HISTORY_RESOURCE_TOOLS]);
  expect(toolsWithSkill(given, 'use-torvek', false)).toEqual(given);
  expect(toolsWithSkill(given, 'query-site-history', false)).toEqual(['read']);
});
