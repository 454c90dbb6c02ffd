import { useConversation } from './conversation.js';
import { parts } from './parts.js';
import type { ChatMessage } from './store/chat-message.js';

interface Props extends Pick<ChatMessage, 'outputs' | 'previews' | 'executionId'> {
  /** Who has made them. */
  agentId: string;
  status: string | undefined;
  onFollowup: ((prompt: string) => void) | undefined;
  /** In place of the preview, where there is none. */
  onOpen?: () => void;
}

/** What came out of an execution. */
export function Results({ outputs = [], previews = [], executionId, agentId, status, onFollowup, onOpen }: Props) {
  const { onPreview } = useConversation();
  const { OutputCard, PreviewCard } = parts;
  const shared = {
    compact: true,
    executionStatus: status === 'stopping' ? 'running' : status,
    partial: status !== 'succeeded',
    onFollowup,
    onOpen: onPreview ?? onOpen ?? (() => {}),
  } as const;
  return (
    <>
      {PreviewCard &&
        previews.map((preview) => (
          <PreviewCard key={preview.id} preview={preview} agentId={agentId} executionId={executionId} {...shared} />
        ))}
      {OutputCard && outputs.map((output) => <OutputCard key={output.path} output={output} {...shared} />)}
    </>
  );
}
