import { Sparkles } from 'lucide-react';
import { useEffect, useState } from 'react';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { Button } from '../../shared/kit/button.js';
import { Dialog, DialogFooter } from '../../shared/kit/dialog.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import type { Dialogs } from '../../shared/places.js';
import type { DialogProps } from '../../shared/screen.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { rowOf, useFact, useWorkspace } from '../../shared/workspace.js';
import { AgentImprovements } from './agent-improvements.js';
import { EvolvePipelineAndScoreboard } from './evolve-pipeline-and-scoreboard.js';
import { RequestForm } from './request-form.js';
import { ReviewDesk } from './review-desk.js';
import { tryAgent } from './try-agent.js';

type Props = DialogProps & Dialogs['improve'];

/** Where the user asks for a better agent, and decides what becomes of the suggestions. */
export const ImproveAgentDialog = (props: Props) => (
  <ImproveDialog key={`${props.agentId} ${props.executionId}`} {...props} />
);

function ImproveDialog({ api, agentId, executionId, onClose }: Props) {
  useUiLocale();
  const workspace = useWorkspace();
  const navigation = useScreenNavigation();
  const [desk] = useState(() => new ReviewDesk(api, workspace, { agentId, executionId }));
  const { review, isFormOpen, hasChanged, count, busy, error } = useStore(desk, (state) => state);
  const row = useFact((state) => rowOf(state, agentId));
  const chats = useFact((state) => state.chats);
  const chatStatus = useStore(chats.chat(agentId), ({ status }) => status);
  const lastMessage = useStore(chats.chat(agentId), ({ messages }) => messages.at(-1)?.id ?? '');
  const isGone = !row;
  useEffect(() => {
    if (isGone) onClose();
  }, [isGone, onClose]);
  if (!row) return null;

  const isAtWork = chatStatus === 'running' || chatStatus === 'stopping';
  const begun = review !== undefined || hasChanged;
  return (
    <Dialog
      icon={Sparkles}
      title={`${t('Improve')} ${agentName(row)}`}
      description={t(
        'Describe a problem or let us review recent results. Review the suggestion, apply it, then try it. You can restore the previous version.',
      )}
      busy={busy}
      onClose={onClose}
      footer={
        <DialogFooter>
          <Button look="line" size="md" disabled={busy !== undefined} onClick={onClose}>
            {t('Close')}
          </Button>
        </DialogFooter>
      }
    >
      <FocusKeeper className="grid gap-4 outline-0">
        {executionId !== undefined && <p className="text-ink-2">{t('Selected answer included as evidence.')}</p>}
        {error && (
          <div className="grid gap-2">
            <Notice tone="bad">
              {t('Could not finish this review. Your request is preserved. Check your model connection and try again.')}
            </Notice>
            <Disclosure open title={t('Technical details (optional)')}>
              <p className="wrap-anywhere whitespace-pre-line">{error}</p>
            </Disclosure>
          </div>
        )}
        {!hasChanged && <EvolvePipelineAndScoreboard review={review} isRunning={busy !== undefined} />}
        {hasChanged && (
          <Notice tone="ok">{t('Version updated. The current version is shown in the history below.')}</Notice>
        )}
        <Disclosure
          title={begun ? t('Request another improvement') : t('What would you like to improve?')}
          open={isFormOpen}
          onOpen={(open) => desk.set({ isFormOpen: open })}
        >
          <RequestForm desk={desk} />
        </Disclosure>
        <section aria-label={t('Improvement history and restore')} className="grid gap-3 border-t border-line pt-4">
          <h3 className="font-semibold">{t('Improvement history and restore')}</h3>
          <AgentImprovements
            api={api}
            agent={row}
            embedded
            readOnly={busy !== undefined || isAtWork}
            saved={() => desk.onVersionChanged()}
            onTrialResult={(trial) => navigation?.open('analysis', { agentId, executionId: trial })}
            onTry={async () => {
              await tryAgent(workspace, agentId);
              onClose();
              navigation?.showConversation(agentId);
            }}
            onHistoryLoaded={(hasEntries) => desk.onHistoryLoaded(hasEntries)}
            refreshKey={`${chatStatus}:${lastMessage}:${count}`}
          />
        </section>
      </FocusKeeper>
    </Dialog>
  );
}
