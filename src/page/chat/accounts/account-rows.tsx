import { isBusy } from '../../shared/chat-store.js';
import { Button } from '../../shared/kit/button.js';
import { Checkbox } from '../../shared/kit/checkbox.js';
import { oneStop } from '../../shared/kit/one-stop.js';
import { t } from '../../shared/language/translate.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { useAct } from '../../shared/use-act.js';
import { useChats } from '../use-chats.js';
import type { TaskAccount, TaskAccounts } from './task-accounts.js';

interface Props {
  agentId: string;
  task: TaskAccounts;
  /** By the user, for this conversation. */
  chosen: readonly string[];
  onChoose: (ids: readonly string[]) => void;
  /** Nothing is left of the choice, nor of the button for it. */
  onReset: () => void;
}

/** The accounts one by one: what can be decided about each, and the way to where it is set up. */
export function AccountRows({ agentId, task, chosen, onChoose, onReset }: Props) {
  const busy = useStore(useChats().chat(agentId), isBusy);
  const { accounts, services, selected } = task;
  return (
    <>
      <p className="text-xs text-pretty text-ink-3">
        {t(
          'Connections are inherited from this Agent. Choose an account only when a service has multiple available accounts. Account choices stay with this conversation and do not change app permissions.',
        )}
      </p>
      {chosen.length > 0 && (
        <div className="flex items-start gap-3">
          <Button look="line" disabled={busy} onClick={onReset}>
            {t('Use Agent defaults')}
          </Button>
          <p className="min-w-0 text-xs text-pretty text-ink-3">
            {t(
              "Clear all explicit account choices for this conversation and inherit this Agent's available connections. Conversation history and data access restrictions remain.",
            )}
          </p>
        </div>
      )}
      <ul ref={oneStop} aria-label={t('Task accounts')} className="grid">
        {accounts.map((account, index) => {
          const { id, connectorId, available } = account;
          const isSelected = selected.includes(id);
          return (
            <li key={id} data-row={index} className="flex min-h-8 items-center gap-2">
              <div className="min-w-0 flex-1 wrap-anywhere">
                {services.includes(connectorId) ? (
                  <Checkbox
                    checked={isSelected}
                    disabled={busy || !(available || isSelected)}
                    onChange={(isWanted) =>
                      onChoose(isWanted ? [...chosen, id] : chosen.filter((other) => other !== id))
                    }
                  >
                    <span className="min-w-0">
                      <AccountName account={account} />
                    </span>
                  </Checkbox>
                ) : (
                  <p className={services.length > 0 ? 'pl-6' : undefined}>
                    <AccountName account={account} />
                  </p>
                )}
              </div>
              <Way agentId={agentId} account={account} />
            </li>
          );
        })}
      </ul>
    </>
  );
}

/** With its state, which no direction mark in the label can turn around. */
function AccountName({ account }: { account: TaskAccount }) {
  const { id, label, accountEmail, connectorEnabled, available } = account;
  const state = connectorEnabled ? !available && ' · Access unavailable' : ' - Connector disabled for this Agent';
  return (
    <>
      <bdi>{label}</bdi>
      {` · ${accountEmail ?? id.slice(-8)}${state || ''}`}
    </>
  );
}

/** Leads to where the account can be put right, for the agent or for all of them. */
function Way({ agentId, account }: { agentId: string; account: TaskAccount }) {
  const navigation = useScreenNavigation();
  const { busy, error, act } = useAct();
  if (account.connectorEnabled) {
    return (
      <Button aria-label={`${t('Manage')} ${account.label}`} onClick={() => navigation?.openAccount(account.id)}>
        {t('Manage')}
      </Button>
    );
  }
  return (
    <>
      {error && (
        <span role="alert" className="text-xs text-bad-ink">
          {error}
        </span>
      )}
      <Button
        busy={busy}
        onClick={() =>
          act(
            'opening',
            async () => navigation?.openAgentSettings?.(agentId, 'accounts'),
            t('Could not open Agent settings.'),
          )
        }
      >
        {t('Agent settings')}
      </Button>
    </>
  );
}
