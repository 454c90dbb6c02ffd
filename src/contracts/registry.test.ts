import { expect, test } from 'vitest';
import { groupsOf, operationIds } from './catalogue.js';
import type { Family } from './operation.js';
import { createRegistry } from './registry.js';
import { settings } from './settings/settings.js';
import { app } from './status.js';

test('operations stand in the order of the catalogue, whatever the order of their families', () => {
  const { operations, groups } = createRegistry([app, settings]);
  expect([...operations.keys()]).toEqual(['settings.get', 'settings.update', 'app.status']);
  expect(groups).toEqual(['settings', 'app']);
});

test('an application whose parts disagree about an operation does not start', () => {
  expect(() => createRegistry([app, settings, { ...app }])).toThrow('app.status');
  expect(() => createRegistry([{ 'app.restart': app['app.status'] } as Family])).toThrow('app.restart');
});

test('the catalogue holds each operation once, in groups that callers find in this order', () => {
  expect(new Set(operationIds).size).toBe(operationIds.length);
  expect(groupsOf(operationIds).join(' ')).toBe(
    'sessions connections connectors plugins database mail desktop execution agents provider evaluations syslog devices schedules daily-manager vopra tools guides ontology pi skills global resources output maps capabilities operations settings app',
  );
});
