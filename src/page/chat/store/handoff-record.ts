import type { OutputWriteResultSchema } from '../../../contracts/outputs/output-result.js';
import type { UiPreview } from '../../../contracts/outputs/ui-preview.js';
import type { ChatTarget } from '../../shared/chat-target.js';

/** What the specialist has done so far. */
export interface HandoffResult {
  readonly status: 'running' | 'stopping' | 'succeeded' | 'failed' | 'cancelled';
  readonly text: string;
  readonly progress: string;
  readonly outputs: readonly OutputWriteResultSchema[];
  readonly previews?: readonly UiPreview[];
  readonly executionId?: string;
  readonly error?: string;
}

/** A request that the assistant passed on to a specialist. The chats of both hold the same record. */
export interface HandoffRecord {
  /** The execution that passed the request on. */
  readonly id: string;
  readonly source: ChatTarget;
  readonly destination: ChatTarget;
  /** What the user had asked for. */
  readonly summary: string;
  readonly status: 'preparing' | 'starting' | 'accepted' | 'failed';
  readonly error?: string;
  /** From the specialist's start on. */
  readonly result?: HandoffResult;
}
