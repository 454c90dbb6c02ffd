import { expect, test } from 'vitest';
import { emptyAnalysis, TRANSPORT_DIAGNOSTIC, type TraceEventSchema } from '../../contracts/executions/analysis.js';
import { appendAnalysisTrace } from './analysis-trace.js';

const event = (data: string, label = 'Model response'): TraceEventSchema => ({
  kind: 'runtime',
  at: '',
  label,
  data,
  truncated: false,
});

test('the latest diagnostics stay, and do not count against the first of everything else', () => {
  const analysis = emptyAnalysis();
  for (let index = 0; index < 65; index++) appendAnalysisTrace(analysis, event(`${index}`, TRANSPORT_DIAGNOSTIC));
  appendAnalysisTrace(analysis, event('x'.repeat(2_049), TRANSPORT_DIAGNOSTIC));
  expect(analysis).toMatchObject({ truncated: true, events: { length: 64, 0: { data: '2' } } });
  expect(analysis.events.at(-1)).toMatchObject({ truncated: true, data: 'x'.repeat(2_048) });

  appendAnalysisTrace(analysis, event('x'.repeat(1_999_990)));
  appendAnalysisTrace(analysis, event('x'.repeat(10)));
  appendAnalysisTrace(analysis, event('x'.repeat(9)));
  expect(analysis.events.slice(64).map(({ data }) => data.length)).toEqual([1_999_990, 9]);
});
