import type { TranscriptPieceSchema } from '../../../contracts/agents/sessions.js';
import type { ChatFileSchema, ChatImageSchema } from '../../../contracts/executions/attachments.js';
import type { OutputWriteResultSchema } from '../../../contracts/outputs/output-result.js';
import type { UiPreview } from '../../../contracts/outputs/ui-preview.js';

/** A message as the chat shows it, saved or still being written. */
export type ChatMessage = Readonly<
  Pick<TranscriptPieceSchema, 'id' | 'role' | 'text'> &
    Partial<TranscriptPieceSchema> & {
      /** What the user has just attached. Of a saved conversation, `attachments` tells. */
      images?: readonly ChatImageSchema[];
      files?: readonly ChatFileSchema[];
      /** Of the whole execution. Only its latest message has them, the one with `resultOwner`. */
      outputs?: readonly OutputWriteResultSchema[];
      previews?: readonly UiPreview[];
    }
>;
