import { expect, test } from 'vitest';
import { openPage } from '../../../../tests/kit/browser.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { ConnectionsHost, capability, integration } from '../connections/connections-host.fixture.js';

test('only a definition that holds is enabled, and just as it is on the screen', async () => {
  const host = new ConnectionsHost();
  host.integrations.push(integration('triage', ['triage'], 'created'));
  host.capabilities = [capability('connector.read', 'Read')];
  host.add({ connectorId: 'triage', label: 'My issues' });
  const operations = [{ id: 'open', description: 'Open issues', resource: 'issues' }];
  const definition = { id: 'triage', label: 'Triage', transport: 'gh-rest', operations };
  const draft = { definition, revision: 3, hash: 'a'.repeat(64), active: false, updatedAt: '2026-05-14T08:00:00.000Z' };
  const missing = 'Install GitHub CLI (gh), then restart the application and retry.';
  Object.assign(host.answers, {
    'connectors.drafts': () => ({ drafts: [draft], nextCursor: null }),
    'connectors.validate': () => refusal('CONNECTION_READ_FAILED', 'connectors.validate', missing),
    'connectors.activate': () => Object.assign(draft, { active: true, revision: 4 }),
    'connections.changes.list': () => ({ changes: [], nextCursor: null }),
  } satisfies ConnectionsHost['answers']);
  const page = await openPage({ host });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await button('Manage').press('Enter');
  await button('Enable reviewed integration').press('Enter');
  await page.getByRole('alert').getByText(missing).waitFor();
  expect(host.count('connectors.activate')).toBe(0);
  expect(await button('Check service access').count()).toBe(0);

  host.answers['connectors.validate'] = () => ({ valid: true, transportAvailable: true });
  await button('Enable reviewed integration').press('Enter');
  await button('Check service access').waitFor();
  const activation = host.requests.find(({ operation }) => operation === 'connectors.activate')?.input;
  expect(activation).toEqual({ id: 'triage', expectedRevision: 3, hash: draft.hash, confirm: true });
  expect(await page.getByRole('region', { name: 'Connection authentication' }).count()).toBe(0); // gh signs in by itself
});
