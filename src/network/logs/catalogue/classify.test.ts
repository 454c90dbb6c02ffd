import { expect, test } from 'vitest';
import { PATTERNS } from './built-in-patterns.js';
import { type Classifiable, classify } from './classify.js';
import { catalog } from './listing.js';

const said = (message: string, embeddedSource?: string): Classifiable => ({
  ...{ parseState: 'parsed', message, embeddedSource },
});

test.each(PATTERNS.map((rule) => [rule.id, rule] as const))(
  '%s matches its example, and nobody else does',
  (id, rule) => {
    const event = said(rule.example, rule.source === 'switch-syslog' ? 'sw-1' : undefined);
    expect(classify(event)).toMatchObject({ classification: 'matched', ruleMatches: [{ id, version: 1 }] });
    const other = said(rule.example, event.embeddedSource ? undefined : 'sw-1');
    expect(classify(other).classification).toBe('unmatched');
  },
);

test.each([
  ['InsertDev: new device: 02:00:00:00:00:0a', 'matched', { device: '02-00-00-00-00-0A' }],
  ['InsertDev: new device: gateway-1', 'partial', { device: 'gateway-1' }],
  [
    'devicePolling: Devices online: 02-00-00-00-00-01, 02:00:00:00:00:02',
    'matched',
    { state: 'online', devices: '02-00-00-00-00-01,02-00-00-00-00-02' },
  ],
  ['devicePolling: Devices online: 02-00-00-00-00-01,', 'partial', { state: 'online', devices: '02-00-00-00-00-01,' }],
  [
    'license error: root wiil shut down after 5 minutes,the reason is expired',
    'matched',
    { service: 'root', minutes: '5', reason: 'expired' },
  ],
  ['service_active: service collector is reactivated', 'matched', { service: 'collector', state: 'active' }],
])('%s is %s', (message, classification, attributes) => {
  const result = classify(said(message));
  expect(result).toMatchObject({ classification, attributes });
  expect(result.issues).toEqual(classification === 'partial' ? ['invalid-or-incomplete-parameters'] : []);
  expect(result.eventType).toBeTypeOf('string');
});

test('two rules that match say nothing', () => {
  const [rule] = PATTERNS;
  if (!rule) throw new Error('No rules.');
  const result = classify(said(rule.example), [rule, { ...rule, id: 'constructor' }]);
  expect(result).toMatchObject({ classification: 'ambiguous', attributes: {}, tags: [] });
  expect(result.ruleMatches.map(({ id }) => id)).toEqual([rule.id, 'constructor']);
  expect(result).not.toHaveProperty('eventType');
});

test('rules are found by their words, in any case and language', () => {
  expect(catalog('LINK').map(({ id }) => id)).toEqual(['switch.link.down', 'switch.link.up']);
  expect(catalog('授權')).toHaveLength(5);
  expect(catalog('no such rule')).toEqual([]);
  expect(catalog('switch.link.up')[0]?.fields).toEqual(['interface', 'duplex', 'speed', 'state']);
});
