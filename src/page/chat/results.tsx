import { type Parts, usePart } from '../shared/parts.js';
import { useScreenNavigation } from '../shared/screen-navigation.js';
import { AgentPictures } from './agent-pictures.js';
import { useConversation } from './conversation.js';
import type { ChatMessage } from './store/chat-message.js';

type Shared = Omit<Parts['OutputCard'], 'output'>;

interface Props extends Pick<ChatMessage, 'outputs' | 'previews' | 'executionId'> {
  /** Who has made them. */
  agentId: string;
  status: string | undefined;
  onFollowup: ((prompt: string) => void) | undefined;
  /** In place of the preview, where there is none. */
  onOpen?: () => void;
}

/** What came out of an execution. */
export function Results({ outputs, previews, executionId, agentId, status, onFollowup, onOpen }: Props) {
  const { onPreview } = useConversation();
  const api = useScreenNavigation()?.api;
  if (!api) return null;
  const shared = {
    api,
    compact: true,
    executionStatus: status === 'stopping' ? 'running' : status,
    partial: status !== 'succeeded',
    onFollowup,
    onOpen: onPreview ?? onOpen ?? (() => {}),
  };
  return (
    <>
      <PreviewCards previews={previews} agentId={agentId} executionId={executionId} {...shared} />
      <OutputCards outputs={outputs} {...shared} />
    </>
  );
}

export function OutputCards({ outputs = [], ...shared }: Shared & Pick<ChatMessage, 'outputs'>) {
  const OutputCard = usePart('OutputCard');
  return OutputCard && outputs.map((output) => <OutputCard key={output.path} output={output} {...shared} />);
}

type PreviewProps = Shared & Pick<ChatMessage, 'previews' | 'executionId'> & { agentId: string };

export function PreviewCards({ previews = [], executionId, ...shared }: PreviewProps) {
  const PreviewCard = usePart('PreviewCard');
  return (
    PreviewCard && (
      <AgentPictures agentId={shared.agentId}>
        {previews.map((preview) => (
          <PreviewCard key={preview.id} preview={preview} executionId={executionId} {...shared} />
        ))}
      </AgentPictures>
    )
  );
}
