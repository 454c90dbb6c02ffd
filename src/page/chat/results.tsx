import { usePart } from '../shared/parts.js';
import { useSetupNavigation } from '../shared/setup-navigation.js';
import { useConversation } from './conversation.js';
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
  const OutputCard = usePart('OutputCard');
  const PreviewCard = usePart('PreviewCard');
  const api = useSetupNavigation()?.api;
  if (!api) return null;
  const shared = {
    api,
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
