import { Button } from '../shared/kit/button.js';
import { Notice } from '../shared/kit/notice.js';
import { t } from '../shared/language/translate.js';
import { usePart } from '../shared/parts.js';
import { useScreenNavigation } from '../shared/screen-navigation.js';
import { useChat, useConversation, useIncomingHandoff } from './conversation.js';
import { IncomingHandoff } from './handoff/incoming-handoff.js';
import { useSavedConversation } from './use-saved-conversation.js';

/** What the user has to know before reading on. */
export function Notices({ settingsError }: { settingsError: string }) {
  useSavedConversation();
  const { store, target } = useConversation();
  const api = useScreenNavigation()?.api;
  const status = useChat((chat) => chat.status);
  const isIncomplete = useChat(({ historyIncomplete }) => historyIncomplete);
  const historyError = useChat((chat) => chat.historyStatus === 'failed' && chat.historyError);
  const incoming = useIncomingHandoff();
  const ResourceIssues = usePart('ResourceIssues');
  return (
    <>
      <div className="grid gap-2 px-4 pt-2 empty:hidden">
        {ResourceIssues && api && <ResourceIssues api={api} agentId={target.id} refreshKey={status} />}
        {settingsError && <Notice tone="bad">{settingsError}</Notice>}
        {isIncomplete && (
          <p role="status" className="text-center text-xs text-ink-3">
            {t('Some conversation content is unavailable or truncated.')}
          </p>
        )}
        {historyError && (
          <Notice
            tone="bad"
            actions={<Button onClick={() => void store.restoreConversation(target, true)}>{t('Retry')}</Button>}
          >
            {historyError}
          </Notice>
        )}
      </div>
      {incoming && <IncomingHandoff handoff={incoming} />}
    </>
  );
}
