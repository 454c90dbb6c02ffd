import { ArrowUpRight, Plus, Settings2, Sparkle } from 'lucide-react';
import { isBusy } from '../../shared/chat-store.js';
import { Button, type ButtonProps } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { ExecutionPanel } from '../activity/execution-panel.js';
import { isRunning, useChat, useConversation } from '../conversation.js';
import { RecentChats } from './recent-chats.js';

export function HeaderActions({ onError }: { onError: (error: string) => void }) {
  const { store, target, input, onImprove, onOutput } = useConversation();
  const openSettings = useScreenNavigation()?.openAgentSettings;
  const isWorking = useChat(isRunning);
  const isOccupied = useChat(isBusy);
  const context = useChat(({ contextVersion }) => contextVersion);
  const showSettings = () => {
    onError('');
    openSettings?.(target.id).catch((error: Error) => onError(error.message || t('Could not open Agent settings.')));
  };
  const begin = async () => {
    if (await store.newSession(target)) input.current?.focus();
  };
  return (
    <div className="ml-auto flex items-center gap-0.5">
      {/* It comes with the first message: at this end it moves none of the others. */}
      <ExecutionPanel key={context} />
      {openSettings && <BarButton icon={Settings2} label={t('Agent settings')} onClick={showSettings} />}
      <BarButton
        icon={Plus}
        label={t('New session')}
        title={t('Start empty context. Earlier sessions and working files are kept.')}
        disabled={isOccupied}
        onClick={() => void begin()}
      />
      {onImprove && <BarButton icon={Sparkle} label={t('Improve')} disabled={isWorking} onClick={() => onImprove()} />}
      {onOutput && <BarButton icon={ArrowUpRight} label={t('Output')} onClick={onOutput} />}
      <RecentChats />
    </div>
  );
}

/** In a narrow window its icon has to do, and the tooltip to name it. */
const BarButton = ({ label, title, ...rest }: ButtonProps & { label: string }) => (
  <Button title={title ? `${label}\n${title}` : label} {...rest}>
    <span className="bar-label">{label}</span>
  </Button>
);
