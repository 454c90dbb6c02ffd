import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { useReading } from '../../shared/use-reading.js';
import { connectorPresentation } from '../guide/connector-presentation.js';
import { useFocusOnRequest } from '../shared/use-focus-on-request.js';
import { AccountControls } from './account-controls.js';
import { DefinitionReview } from './definition-review.js';
import { Outcome } from './outcome.js';
import { type CreatedAccount, readCreatedAccount } from './read-created-account.js';
import { useCreatedAccount } from './use-created-account.js';

interface Props {
  api: Bridge;
  connectionId: string;
}

/** An account of a connector of the user's own: from the review of its definition to its use by agents. */
export function CreatedConnectionAccount({ api, connectionId }: Props) {
  useUiLocale();
  const region = useFocusOnRequest(connectionId);
  const read = (signal: AbortSignal) =>
    readCreatedAccount(api, connectionId, signal).catch(() => {
      throw new Error('Created integrations could not be loaded. Refresh to retry.');
    });
  const { data, error, refresh } = useReading(connectionId, read, 3_000);
  return (
    <FocusKeeper id={region} aria-label="Connection account" className="grid gap-4 outline-0">
      {error && <Notice tone="bad">{error}</Notice>}
      {data && <Connector key={connectionId} api={api} created={data} refresh={refresh} />}
    </FocusKeeper>
  );
}

interface ConnectorProps {
  api: Bridge;
  created: CreatedAccount;
  refresh: () => Promise<unknown>;
}

function Connector({ api, created, refresh }: ConnectorProps) {
  const actions = useCreatedAccount(api, created, refresh);
  const { account, draft } = created;
  const { busy, outcomeOf } = actions;
  const presentation = connectorPresentation(draft.definition);
  return (
    <article className="grid gap-4 rounded-lg border border-line bg-raised p-4">
      <header>
        <h2 className="text-lg font-semibold wrap-anywhere">{draft.definition.label}</h2>
        <p className="text-pretty wrap-anywhere text-ink-2">{presentation.description}</p>
      </header>
      <DefinitionReview definition={draft.definition} presentation={presentation} />
      {!draft.active && (
        <Button look="solid" size="md" className="justify-self-start" busy={busy} onClick={actions.enable}>
          {t('Enable reviewed integration')}
        </Button>
      )}
      <Outcome {...outcomeOf('enabling')} />
      <p className="border-t border-line pt-4 font-medium wrap-anywhere">
        <bdi>{account.label}</bdi> · {account.auth === 'authorized' ? 'Signed in' : 'Sign-in needed'} ·{' '}
        {account.enabled ? 'Enabled' : 'Paused'}
      </p>
      {draft.active && (
        <AccountControls {...{ api, created, actions, refresh }} capabilities={presentation.capabilities} />
      )}
      <div className="flex flex-wrap gap-2">
        <Button look="line" busy={busy} onClick={actions.toggle}>
          {account.enabled ? 'Pause connection' : 'Resume connection'}
        </Button>
        <Button look="line" busy={busy} onClick={actions.disconnect}>
          {t('Disconnect from app')}
        </Button>
      </div>
      <Outcome {...outcomeOf('configuring')} />
    </article>
  );
}
