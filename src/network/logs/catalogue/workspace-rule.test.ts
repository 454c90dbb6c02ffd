import { expect, test } from 'vitest';
import { analyse } from '../analysis/analyse.js';
import { unjudged } from '../analysis/event.js';
import type { Classifiable } from './classify.js';
import { ruleWith } from './rule.fixture.js';
import { validateRule } from './validate-rule.js';
import { catalogVersion, compileRule } from './workspace-rule.js';

test.each([
  ['{a}{b} rows', 'Capture fields must be whitespace-delimited tokens'],
  ['read ({a}) rows', 'Capture fields must be whitespace-delimited tokens'],
  ['read {a} rows {a}', 'Duplicate or adjacent capture fields'],
  [`rows ${[...'abcdefghi'].map((name) => `{${name}}`).join(' ')}`, 'Duplicate or adjacent capture fields'],
  ['{a} ab', 'Pattern needs a literal anchor'],
  ['read {kind} rows', 'Static attributes cannot overwrite captures'],
])('refuses the template "%s"', (template, message) => {
  expect(() => compileRule(ruleWith({ template }))).toThrow(message);
});

test('a template is literal but for its fields, each of which takes one word', () => {
  const { regex } = compileRule(ruleWith({ template: 'a.b (c) [d] $ {E} {constructor}' }));
  expect(regex.exec('a.b (c) [d] $ {E} word')?.groups).toEqual({ constructor: 'word' });
  expect(regex.test('axb (c) [d] $ {E} word')).toBe(false);
  expect(regex.test(`a.b (c) [d] $ {E} ${'x'.repeat(161)}`)).toBe(false);
  expect(regex.test('a.b (c) [d] $ {E} two words')).toBe(false);
});

const seen: Classifiable[] = [{ parseState: 'parsed', message: 'collector: read 3 rows' }];
const warmStart = ruleWith({
  ...{ source: 'switch-syslog', template: 'Warm Start', attributes: {}, negatives: ['Cold Start'] },
  positives: [{ message: 'Warm Start', attributes: {} }],
});
const active = ruleWith({ eventType: 'service.availability_changed' });

test.each([
  ['fits', ruleWith(), undefined],
  ['extends a rule', ruleWith({ ...active, extends: 'vopra.service.active' }), undefined],
  [
    'has an id that is taken',
    ruleWith({ id: 'vopra.license.load' }),
    'Rule ID already exists; use a distinct variant ID',
  ],
  ['repeats an event type', active, 'Existing event type: declare extends instead of duplicating its semantics'],
  [
    'extends a rule of another event type',
    ruleWith({ extends: 'vopra.service.active' }),
    "Extension must preserve an existing rule's event type and source",
  ],
  [
    'leaves out a static attribute',
    ruleWith({ positives: [{ message: 'collector: read 10 rows', attributes: { rows: '10' } }] }),
    'Positive sample or expected extraction failed',
  ],
  ['matches what it should not', ruleWith({ negatives: ['collector: read 9 rows'] }), 'Negative sample matched'],
  ['overlaps', warmStart, 'Pattern overlaps existing classification in regression/current evidence'],
  [
    'was never seen',
    ruleWith({
      template: 'collector: read {rows} rows.',
      positives: [{ message: 'collector: read 1 rows.', attributes: { rows: '1', kind: 'read' } }],
    }),
    'No match in the inspected analysis; proposal needs observed evidence',
  ],
])('a rule that %s', (_, rule, issue) => {
  const { valid, issues } = validateRule(rule, [], seen);
  expect(valid).toBe(issue === undefined);
  if (issue) expect(issues).toContain(issue);
});

test('a rule is tried on records as they came, or it would take them from a rule that names the program', () => {
  const message = 'Devices offline: 02-00-00-00-00-01';
  const bytes = Buffer.from(JSON.stringify([{ Appname: 'devicePolling', Message: message }]));
  const { events } = analyse({ form: 'records', bytes }, []);
  const device = { device: '02-00-00-00-00-01' };
  const template = {
    template: 'Devices offline: {device}',
    attributes: {},
    positives: [{ message, attributes: device }],
  };
  expect(validateRule(ruleWith(template), [], events.map(unjudged))).toMatchObject({
    matched: 1,
    issues: ['Pattern overlaps existing classification in regression/current evidence'],
  });
});

test('the version tells which rules are active, and in which order', () => {
  const [one, other] = [ruleWith(), ruleWith({ id: 'other' })];
  expect(catalogVersion([])).toBe('1.0.0');
  expect(catalogVersion([one])).toMatch(/^1\.0\.0\+[0-9a-f]{16}$/);
  expect(catalogVersion([one, other])).not.toBe(catalogVersion([other, one]));
});
