import { Checkbox } from '../../../shared/kit/checkbox.js';
import { t } from '../../../shared/language/translate.js';
import type { ResourceCatalog } from '../../../shared/resource-catalog.js';
import { Card } from '../../../shared/settings/card.js';
import { edits } from './agent-resources.js';
import { capabilityName } from './capability-name.js';
import { Note } from './note.js';
import type { ResourceChoices } from './use-resource-choices.js';

/** The accounts that an agent may use, and for what. */
export function AccountChoices({ choices: { resources, edit, catalog } }: { choices: ResourceChoices }) {
  if (!catalog) return null;
  const { connections } = resources.selection;
  return (
    <Card title={t('Account access for this Agent')}>
      <Note>
        {t(
          'Only checked accounts and capabilities are available to this Agent. Enabling an integration globally does not assign its accounts. New accounts stay unselected.',
        )}
      </Note>
      <p role="status" className="font-medium tabular-nums">
        {t('Selected accounts')}: {connections.length}
      </p>
      {catalog.connections.map((account) => (
        <Account
          key={account.id}
          account={account}
          granted={connections.find(({ connectionId }) => connectionId === account.id)?.capabilities}
          edit={edit}
        />
      ))}
      <Note>{t('To add or manage resources, save or cancel settings, then open Resources → Connections.')}</Note>
    </Card>
  );
}

interface Props {
  account: ResourceCatalog['connections'][number];
  granted: readonly string[] | undefined;
  edit: ResourceChoices['edit'];
}

function Account({ account, granted, edit }: Props) {
  const { id, label, accountDescription, applicationAllowed, capabilities } = account;
  return (
    <div className="grid gap-1 border-t border-line pt-3">
      <Checkbox
        checked={granted !== undefined}
        disabled={capabilities.length === 0}
        onChange={(isWanted) => edit(edits.account(account, isWanted))}
      >
        <span className="min-w-0 font-medium wrap-anywhere">{label}</span>
      </Checkbox>
      <div className="grid gap-1 pl-6">
        {accountDescription && <p className="text-xs wrap-anywhere text-ink-3">{accountDescription}</p>}
        <p className="text-xs text-ink-3">
          {applicationAllowed
            ? t('App access allowed')
            : t('App access not allowed — allow it in Connections before use')}
        </p>
        {granted &&
          capabilities.map((capability) => (
            <Checkbox
              key={capability.id}
              checked={granted.includes(capability.id)}
              onChange={(isWanted) => edit(edits.capability(id, capability.id, isWanted))}
            >
              {capabilityName(capability)}
            </Checkbox>
          ))}
      </div>
    </div>
  );
}
