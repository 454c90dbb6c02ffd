import { type ReactNode, useEffect, useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { Skeleton } from '../../shared/kit/skeleton.js';
import { useRowsInView } from '../../shared/kit/use-rows-in-view.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { useRefreshOn } from '../../shared/use-refresh-on.js';
import { useAgentNews } from '../issues/use-agent-news.js';
import { FoldedCard } from '../settings/folded-card.js';
import { ImprovementCard } from './improvement-card.js';
import { type Improvement, ImprovementHistory, type Version } from './improvement-history.js';
import { type Restoration, RestoreQuestion } from './restore-question.js';
import { TrialStatuses } from './trial-statuses.js';

interface Props {
  api: Bridge;
  /** The agent as the screen around knows it. A change is refused when it is another one by now. */
  agent: Version;
  /** Called after every change of the version. */
  saved?: () => void;
  /** The list stands in the dialog in which changes are asked for. */
  embedded?: boolean;
  readOnly?: boolean;
  onTrialResult?: (executionId: string) => void;
  onTry?: () => Promise<void>;
  /** Told after each read whether there is anything. */
  onHistoryLoaded?: (hasEntries: boolean) => void;
  /** The history is read again whenever it changes. */
  refreshKey?: string;
}

/** Every change that was ever suggested for an agent: what it does, what became of it, and the way back. */
export function AgentImprovements(props: Props) {
  const { api, agent, saved, embedded = false, readOnly = false, onTrialResult, onTry, onHistoryLoaded } = props;
  const [history] = useState(() => new ImprovementHistory(api, agent.id));
  const [trials] = useState(() => new TrialStatuses(api));
  const { entries } = useStore(history, (state) => state);
  const [restoration, setRestoration] = useState<Restoration>();
  useEffect(() => history.start(), [history]);
  useRefreshOn(`${agent.revision} ${props.refreshKey}`, history.refresh);
  useAgentNews(api, agent.id, history.refresh); // a review may have been begun elsewhere
  const hasEntries = entries !== undefined && entries.length > 0;
  useEffect(() => {
    if (entries) onHistoryLoaded?.(hasEntries);
  }, [entries]);
  const executionIds = entries?.flatMap(({ trialExecutionIds }) => trialExecutionIds).join() ?? '';
  useEffect(() => (executionIds ? trials.watch(executionIds.split(',')) : undefined), [trials, executionIds]);

  const apply = (entry: Improvement) => history.change('apply', entry, agent).then(saved, () => {}); // the history shows why it failed
  const restore = async (chosen: Restoration) => {
    const { entry, action } = chosen;
    if (action === 'rollback') await history.change('rollback', entry, agent);
    else await history.restore(chosen.commit, reasonOf(chosen), agent);
    saved?.();
  };
  return (
    <Frame embedded={embedded} hasEntries={hasEntries}>
      <State history={history} />
      {hasEntries && (
        <Entries entries={entries}>
          {(entry) => (
            <ImprovementCard
              entry={entry}
              isOnly={entries.length === 1}
              isCurrent={entry.currentRevision === agent.revision}
              history={history}
              trials={trials}
              {...(!readOnly && { onApply: () => void apply(entry), onRestore: setRestoration })}
              {...(!readOnly && embedded && onTry && { onTry: () => void history.try(onTry) })}
              {...(onTrialResult && { onTrialResult })}
            />
          )}
        </Entries>
      )}
      {restoration && (
        <RestoreQuestion
          restoration={restoration}
          onConfirm={() => restore(restoration)}
          onClose={() => setRestoration(undefined)}
        />
      )}
    </Frame>
  );
}

const reasonOf = ({ entry, action }: Restoration): string =>
  `${action === 'restore-initial' ? 'User restored initial state before' : 'User restored version'}: ${entry.summary}`;

interface EntriesProps {
  entries: readonly Improvement[];
  children: (entry: Improvement) => ReactNode;
}

/** An agent that is reviewed by itself gathers hundreds. */
function Entries({ entries, children }: EntriesProps) {
  const { drawn, body } = useRowsInView<HTMLUListElement>(entries.map(({ id }) => id));
  return (
    <ul {...body}>
      {drawn.map(({ index, room }) => {
        const entry = entries[index] as Improvement;
        return (
          <li
            key={entry.id}
            aria-posinset={index + 1}
            aria-setsize={entries.length}
            data-row={index}
            style={{ marginTop: room }}
            className="not-last:pb-3"
          >
            {children(entry)}
          </li>
        );
      })}
    </ul>
  );
}

interface FrameProps {
  embedded: boolean;
  hasEntries: boolean;
  children: ReactNode;
}

const Frame = ({ embedded, hasEntries, children }: FrameProps) =>
  embedded ? (
    <FocusKeeper aria-label={t('Saved changes')} className="grid gap-3 outline-0">
      {children}
    </FocusKeeper>
  ) : (
    <FoldedCard label={t('Improvements and rollback')} title={t('Improvements and rollback')} open={hasEntries}>
      {children}
    </FoldedCard>
  );

/** How things stand with all suggestions together. */
function State({ history }: { history: ImprovementHistory }) {
  const { entries, isPart, unread, busy, error, notice } = useStore(history, (state) => state);
  const failure = unread || error;
  const isRestored =
    !isPart && !entries?.some(({ active }) => active) && entries?.some(({ status }) => status === 'rolled-back');
  return (
    <>
      {isRestored && (
        <p role="status">{t('Currently using the restored version. The suggestions below are not active.')}</p>
      )}
      {entries && entries.length > 0 && (
        <p className="text-pretty text-ink-2">
          {t(
            "Applied changes update the Agent's saved instructions. Trying the updated Agent is a separate step. Restore returns its settings and resources to an earlier version; it cannot undo external actions.",
          )}
        </p>
      )}
      {!entries && !unread && <Skeleton label={t('Loading saved changes…')} rows={2} />}
      {entries?.length === 0 && !unread && (
        <p className="text-ink-2">{t('No saved improvements yet. Describe a problem above to get started.')}</p>
      )}
      {failure && (
        <div className="grid gap-2">
          <Notice
            tone="bad"
            actions={
              <Button busy={busy} onClick={() => void history.refresh()}>
                {t('Refresh history')}
              </Button>
            }
          >
            {t('Could not confirm the version change. Check the current version below before trying again.')}
          </Notice>
          <Disclosure open title={t('Technical details (optional)')}>
            <p className="wrap-anywhere whitespace-pre-line">{failure}</p>
          </Disclosure>
        </div>
      )}
      {notice && <Notice tone="ok">{t(notice)}</Notice>}
    </>
  );
}
