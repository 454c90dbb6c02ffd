import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { cutText } from '../../kernel/text.js';
import { withCreationRecovery } from './recovery-summary.js';

const INTERRUPTED = {
  status: 'failed',
  progress: '',
  failure: {
    code: 'EXECUTION_FAILED',
    message:
      'Execution was interrupted before a terminal record was saved. Effects may have occurred; inspect outputs before retrying.',
  },
} as const;

/** How readers see a record that says "running" of an execution that does not run. The file keeps saying it. */
export function interruptedRecord(record: ExecutionRecordSchema): ExecutionRecordSchema {
  const outcome = { ...record.outcome, ...INTERRUPTED };
  if (outcome.target.id !== 'create-agent') return { ...record, outcome };
  const { text, truncated, summary } = withCreationRecovery(record.text, record.tools, record.toolsTruncated);
  return {
    ...record,
    text,
    truncated: record.truncated || truncated,
    outcome: {
      ...outcome,
      outputPreview: cutText(summary, { units: 1_200 }),
      outputBytes: Buffer.byteLength(text),
      outputComplete: false,
    },
  };
}
