import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { ConnectionsHost } from '../connections/connections-host.fixture.js';
import type { Creation, CreationView } from './journey-facts.js';

const numbered = (place: number) => `0000000${place}-0000-4000-8000-00000000000c`;

/** A host with setups in several states. It links an account, and remembers what else was changed. */
class SetupHost extends ConnectionsHost {
  readonly views: CreationView[] = [];

  constructor() {
    super();
    Object.assign(this.answers, {
      'connectors.drafts': () => ({ drafts: [], nextCursor: null }),
      'connections.creation.list': () => ({ creations: this.views.map(({ creation }) => creation), nextCursor: null }),
      'connections.creation.inspect': ({ id }) =>
        this.views.find(({ creation }) => creation.id === id) ?? refusal('CONNECTION_NOT_FOUND', 'connections.inspect'),
      'connections.creation.update': ({ id, expectedRevision, ...change }) => {
        const view = this.views.find(({ creation }) => creation.id === id) as CreationView;
        Object.assign(view.creation, change, { revision: expectedRevision + 1 });
        view.phase = view.creation.connectionId ? 'verify' : 'connect';
        return view;
      },
      'connections.setup.list': () => ({ setups: [], nextCursor: null }),
    } satisfies ConnectionsHost['answers']);
  }

  begin(service: string, phase: CreationView['phase'], creation: Partial<Creation> = {}): void {
    const requirements = [{ id: 'read', description: 'Read it', access: 'read' as const }];
    this.views.push({
      ...{ phase, gaps: [], nextAction: '' },
      creation: {
        id: numbered(this.views.length + 1),
        needs: { intent: `Use ${service}`, service, requirements, targetMode: 'task' },
        ...{ revision: 1, state: 'active', connectorId: 'notes', connectionId: null, setupId: null },
        mappings: [{ requirementId: 'read', capabilityId: 'connector.read' }],
        ...{ createdAt: '2026-05-14T08:00:00.000Z', updatedAt: '2026-05-14T08:00:00.000Z' },
        ...creation,
      },
    });
  }
}

async function open(host: SetupHost, service: string): Promise<Page> {
  const page = await openPage({ host });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await page.getByRole('article', { name: service }).getByRole('button', { name: 'Continue setup' }).click();
  await page.getByRole('heading', { name: service }).waitFor();
  return page;
}

test('what was put aside waits for nothing but to be resumed', async () => {
  const host = new SetupHost();
  host.begin('Wiki', 'paused', { state: 'paused' });
  host.begin('Calendar', 'complete');
  host.begin('Tickets', 'cancelled', { state: 'cancelled' });
  const page = await open(host, 'Wiki');
  await photograph(page, host, 'journey-paused');
  await page.getByRole('textbox', { name: 'Setup reply' }).fill('Go on');
  expect(await page.getByRole('button', { name: 'Send reply' }).isEnabled()).toBe(false);
  expect(await page.getByRole('button', { name: 'Pause setup' }).count()).toBe(0);
  await page.getByRole('button', { name: 'Resume setup' }).click();
  await page.getByRole('button', { name: 'Prepare connection' }).waitFor();
  await page.getByRole('button', { name: 'All connections' }).click();
  const waiting = page.getByRole('region', { name: 'Setup in progress' }).getByRole('article');
  await expect.poll(() => waiting.count()).toBe(1);
});

test('of several accounts the user chooses one, and no other is connected', async () => {
  const host = new SetupHost();
  host.begin('Notes', 'connect');
  host.add({ connectorId: 'notes', label: 'Work' });
  const { id } = host.add({ connectorId: 'notes', label: 'Home' });
  let answer = () => {};
  const slow = new Promise<void>((resolve) => {
    answer = resolve;
  });
  host.answers['connections.connect'] = () => slow.then(() => ({ connection: host.account(id) }) as never);
  const page = await open(host, 'Notes');
  const prepare = page.getByRole('button', { name: 'Prepare connection' });
  expect(await prepare.isEnabled()).toBe(false);
  await page.getByRole('combobox', { name: 'Setup account' }).click();
  await page.getByRole('option', { name: 'Home' }).click();
  await prepare.click();
  await page.getByRole('button', { name: 'Working…' }).waitFor();
  answer();
  await page.getByRole('region', { name: 'Setup account controls' }).getByText('Home').waitFor();
  const sent = host.requests.find(({ operation }) => operation === 'connections.connect');
  expect(sent?.input).toMatchObject({ id, capabilities: ['connector.read'] });
  // The account is linked, although its guide could not be started, and that can be tried again.
  await page.getByRole('button', { name: 'Prepare task verification' }).waitFor();
});
