import type { CatalogRuleSchema } from '../../../contracts/network/syslog-rules.js';

/** A rule for `collector: read <rows> rows`, with what a test changes of it. */
export const ruleWith = (changes: Partial<CatalogRuleSchema> = {}): CatalogRuleSchema => ({
  id: 'lab.rows.read',
  source: 'vopra',
  eventType: 'rows.read',
  description: 'Rows were read',
  template: 'collector: read {rows} rows',
  attributes: { kind: 'read' },
  positives: [{ message: 'collector: read 10 rows', attributes: { rows: '10', kind: 'read' } }],
  negatives: ['collector: wrote 10 rows'],
  ...changes,
});
