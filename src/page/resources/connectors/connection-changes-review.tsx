import { type ReactNode, useState } from 'react';
import { asSent } from '../../shared/as-sent.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import { pagesOf } from '../../shared/read-pages.js';
import { useStore } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';
import { useReading } from '../../shared/use-reading.js';
import { type LastingStores, useLastingStore } from '../shared/use-lasting-store.js';

interface Props {
  api: Bridge;
  connectionId: string;
}
type Change = Data<'connections.changes.execute'>;

/** Agents propose changes while the user is here. */
const LOOK_MS = 5_000;

/** A change can change the account too, which begins this view anew. */
const executions: LastingStores<Acting> = new Map();

/** What agents want to write at a service, as it would be sent. Only the user carries it out, and only once. */
export function ConnectionChangesReview(props: Props) {
  useUiLocale();
  return <Review key={props.connectionId} {...props} />;
}

function Review({ api, connectionId }: Props) {
  const {
    data: changes,
    error: unread,
    refresh,
  } = useReading(connectionId, (signal) => readChanges(api, connectionId, signal), LOOK_MS);
  const store = useLastingStore(executions, connectionId, () => ({ busy: undefined, error: '' }));
  const { busy, error } = useStore(store, (state) => state);
  const [isAsked, setAsked] = useState(false);
  const reload = () => {
    setAsked(true);
    return refresh();
  };
  const execute = ({ id, revision }: Change) =>
    act(
      store,
      id,
      async () => {
        await ask(api, 'connections.changes.execute', { id, expectedRevision: revision, confirm: true });
        await reload();
      },
      'Could not execute the change.',
    );
  const problem = error || (unread && (isAsked ? `Error: ${unread}` : 'Could not load proposed changes.'));

  return (
    <section aria-label={t('Proposed changes')} className="grid gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <h3 className="flex-1 font-semibold">{t('Proposed changes')}</h3>
        <Button look="line" busy={busy} onClick={reload}>
          {t('Refresh proposed changes')}
        </Button>
      </div>
      {problem && <Notice tone="bad">{problem}</Notice>}
      {changes?.map((change) => (
        <ProposedChange key={change.id} change={change}>
          {change.state === 'prepared' && (
            <Button look="line" size="md" busy={busy} onClick={() => execute(change)}>
              {busy === change.id ? t('Working…') : t('Execute this reviewed change')}
            </Button>
          )}
        </ProposedChange>
      ))}
    </section>
  );
}

interface ChangeProps {
  change: Change;
  /** The button that carries it out. */
  children: ReactNode;
}

const ProposedChange = ({ change, children }: ChangeProps) => (
  <FocusKeeper
    role="article"
    aria-label={change.purpose}
    className="grid justify-items-start gap-2 rounded-lg border border-line p-3 wrap-anywhere select-text"
  >
    <p>
      <bdi className="font-medium">{change.purpose}</bdi> · {change.state}
    </p>
    <p className="font-mono text-xs text-ink-2">{change.operation}</p>
    {Object.entries(change.parameters).map(([name, value]) => (
      <p key={name} className="whitespace-pre-wrap">
        <b>{name}</b>: {asSent(String(value))}
      </p>
    ))}
    {children}
    {change.state === 'unknown' && (
      <Notice tone="warn">{t('The outcome is uncertain. Check the service before making another attempt.')}</Notice>
    )}
    {change.receipt?.url && (
      <p className="text-ink-2">
        {t('Provider receipt:')} {change.receipt.url}
      </p>
    )}
  </FocusKeeper>
);

async function readChanges(api: Bridge, connectionId: string, signal: AbortSignal): Promise<Change[]> {
  const changes: Change[] = [];
  for await (const page of pagesOf(api, 'connections.changes.list', { connectionId }, { signal })) {
    changes.push(...page.changes);
  }
  return changes;
}
