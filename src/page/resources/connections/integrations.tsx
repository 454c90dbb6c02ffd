import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { useConnections } from './connections-context.js';
import { RemoveConnection } from './remove-connection.js';
import type { Integration } from './saved-accounts.js';

/** Pauses a service for all its accounts. Everything below the first sentence is the same in every language. */
export function Integrations() {
  const integrations = useStore(useConnections(), ({ saved }) => saved?.integrations) ?? [];
  const from = (source: Integration['source']) => integrations.filter((each) => each.source === source);
  return (
    <div className="grid gap-4">
      <p className="text-ink-2">{t('Pause a service for every account. Saved connections are kept.')}</p>
      <Group title="Built-in integrations" integrations={from('bundled')} />
      <Group
        title="Custom connections"
        note="Your CLI/API integration definitions. Similar names can have different operations. Remove saved accounts and unfinished setups before removing an unused definition."
        integrations={from('created')}
      />
    </div>
  );
}

interface GroupProps {
  title: string;
  note?: string;
  integrations: readonly Integration[];
}

const Group = ({ title, note, integrations }: GroupProps) => (
  <section aria-label={title} className="grid gap-1">
    <h3 className="font-semibold">{title}</h3>
    {note && <p className="text-pretty text-ink-2">{note}</p>}
    <ul className="divide-y divide-line">
      {integrations.map((integration) => (
        <Row key={integration.id} integration={integration} />
      ))}
    </ul>
  </section>
);

function Row({ integration }: { integration: Integration }) {
  const view = useConnections();
  const busy = useStore(view, (state) => state.busy);
  const { id, enabled, source } = integration;
  return (
    <li className="flex min-h-10 flex-wrap items-center justify-end gap-2 py-1.5">
      <span className="min-w-40 flex-1 wrap-anywhere">
        {nameOf(integration)} · {enabled ? 'Enabled' : 'Paused'}
      </span>
      <Button look="line" busy={busy} onClick={() => view.toggle(integration)}>
        {enabled ? 'Pause integration' : 'Enable integration'}
      </Button>
      {source === 'created' && (
        <RemoveConnection api={view.api} target={{ kind: 'connector', id }} onRemoved={view.refresh} />
      )}
    </li>
  );
}

function nameOf({ id, connectors }: Integration): string {
  if (connectors.includes('google-workspace')) return 'Google Workspace';
  return id === 'vopra' ? 'VOPRA' : id;
}
