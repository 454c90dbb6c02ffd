import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { ApplicationConnectionAccess } from '../access/application-connection-access.js';
import { ConnectionSetupCard } from '../guide/connection-setup-card.js';
import { ConnectionChangesReview } from './connection-changes-review.js';
import { ConnectorAuthentication } from './connector-authentication.js';
import { Outcome } from './outcome.js';
import type { CreatedAccount } from './read-created-account.js';
import type { useCreatedAccount } from './use-created-account.js';

interface Props {
  api: Bridge;
  created: CreatedAccount;
  actions: ReturnType<typeof useCreatedAccount>;
  refresh: () => Promise<unknown>;
  capabilities: readonly string[];
}

/** Everything that an account of an active connector has: sign-in, changes, access, checks and guides. */
export function AccountControls({ api, created, actions, refresh, capabilities }: Props) {
  const { account, draft } = created;
  const { id, revision } = account;
  return (
    <>
      {draft.definition.transport !== 'gh-rest' && (
        <ConnectorAuthentication api={api} account={account} definition={draft.definition} onChanged={refresh} />
      )}
      {/* Begins anew with the account: what was prepared for another state of it can no longer be done. */}
      <div className="border-t border-line pt-4">
        <ConnectionChangesReview key={revision} api={api} connectionId={id} />
      </div>
      <div className="border-t border-line pt-4">
        <ApplicationConnectionAccess api={api} id={id} revision={revision} isNext onAllowed={refresh} />
      </div>
      <hr className="border-line" />
      <Button look="line" className="justify-self-start" busy={actions.busy} onClick={actions.check}>
        {t('Check service access')}
      </Button>
      <Outcome {...actions.outcomeOf('checking')} />
      <ConnectionSetupCard api={api} connectionId={id} capabilities={toBeTried(capabilities)} />
    </>
  );
}

/** A guide that covered writing too could only end with a change at the service, even for a task that just reads. */
function toBeTried(capabilities: readonly string[]): readonly string[] {
  const reading = capabilities.filter((capability) => capability === 'connector.read');
  return reading.length > 0 ? reading : capabilities;
}
