import type { ErrorCode } from '../failure.js';
import type { OutputWriteResultSchema } from '../outputs/output-result.js';
import type { UiPreview } from '../outputs/ui-preview.js';
import type { MessageReceiptSchema } from './execution-message.js';
import type { WorkerEventOf } from './worker-messages.js';

/** What every window hears of a running execution. Exactly one of the last three ends it. */
export type ExecutionEvent =
  | WorkerEventOf<'text' | 'thinking' | 'progress' | 'conversation'>
  | { type: 'input'; executionId: string; receipt: MessageReceiptSchema }
  | { type: 'ui_preview'; executionId: string; preview: UiPreview }
  | { type: 'output'; executionId: string; output: OutputWriteResultSchema }
  | { type: 'completed'; executionId: string }
  | { type: 'cancelled'; executionId: string }
  | { type: 'failed'; executionId: string; code: ErrorCode; message: string };
