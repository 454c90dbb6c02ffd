import { randomUUID } from 'node:crypto';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type FakeHost, refusal } from '../../src/page/shared/bridge.fixture.js';
import { photograph } from '../kit/browser.js';
import { openLiveWindow } from './live-window.js';
import { openTracker } from './tracker.js';
import { openWorkingHost } from './working-host.js';

const patience = { timeout: 20_000 };

/** The window of somebody without a mouse, in an application that fails at every first attempt. */
class Journey {
  private constructor(
    readonly page: Page,
    readonly host: FakeHost,
    private readonly service: { isDown: boolean },
  ) {}

  static async open({ desktop, data }: Awaited<ReturnType<typeof openWorkingHost>>): Promise<Journey> {
    const { page, host } = await openLiveWindow(desktop);
    const service = { isDown: false };
    const { invoke } = host.object;
    const changes = /activate|connect$|approve|agents\.update|setup\.update|provider\.status|execution\.(list|status)/;
    Object.assign(host.object, {
      invoke: async (request: Parameters<typeof invoke>[0]) =>
        service.isDown && changes.test(request.operation)
          ? refusal('CONNECTION_STORAGE_FAILED', request.operation, 'Out of order.')
          : invoke(request),
    });
    Object.assign(host, { settings: await data('settings.get') });
    await page.getByRole('tab', { name: 'Resources' }).click();
    return new Journey(page, host, service);
  }

  async reach(role: 'button' | 'textbox' | 'combobox', name: string): Promise<void> {
    const control = this.page.getByRole(role, { name, exact: true });
    await control.waitFor(patience);
    await expect.poll(() => control.isEnabled(), patience).toBe(true);
    for (let steps = 0; steps < 12; steps++) {
      if (await control.evaluate((element) => element === document.activeElement)) return;
      await this.page.keyboard.press('Tab');
    }
    throw new Error(`It is a long way to ${name}.`);
  }

  async press(name: string): Promise<void> {
    await this.reach('button', name);
    await this.page.keyboard.press('Enter');
  }

  /** The failure is told, and what the user has entered is still there for the second attempt. */
  async insist(name: string): Promise<void> {
    await this.reach('button', name); // what the assistant is doing must not fail
    this.service.isDown = true;
    await this.page.keyboard.press('Enter');
    await this.page.getByText('Out of order.').filter({ visible: true }).first().waitFor(patience);
    this.service.isDown = false;
    const button = this.page.getByRole('button', { name, exact: true });
    await expect.poll(() => button.isEnabled(), patience).toBe(true);
    await button.press('Enter');
  }

  async type(field: string, text: string): Promise<void> {
    await this.reach('textbox', field);
    await this.page.keyboard.type(text);
  }

  photograph(name: string): Promise<void> {
    return photograph(this.page, this.host, `journey-${name}`);
  }
}

test('a wish becomes a connection that was tried, whatever fails, and across a closed window', async () => {
  const working = await openWorkingHost();
  const { data, home, provider } = working;
  const { definition, calls } = await openTracker(home);
  const operations = definition.operations.filter(({ access }) => access === 'read');
  const id = randomUUID();
  await data('connections.creation.start', { id, intent: 'Read my open items' }); // as the assistant does in a chat
  const first = await Journey.open(working);
  await first.press('Continue setup');
  await first.page.getByRole('button', { name: 'Continue with assistant' }).waitFor();
  await first.photograph('needs');

  const call = (operation: string, input: object) => ({ call: 'ruruvevev', arguments: { operation, input } });
  const requirements = [{ id: 'items', description: 'Read open items', access: 'read' }];
  const needs = { intent: 'Read my open items', service: 'Tracker', requirements, targetMode: 'task' };
  const mappings = [{ requirementId: 'items', capabilityId: 'connector.read' }];
  let goOn = () => {};
  const closed = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  provider.script(
    [call('connectors.save', { expectedRevision: 0, definition: { ...definition, operations } })],
    [
      { wait: closed },
      call('connections.creation.update', { id, expectedRevision: 1, needs, connectorId: 'tracker', mappings }),
    ],
    [{ text: 'Please review the [tracker](https://tracker.test).' }],
  );
  await first.insist('Continue with assistant');
  await expect.poll(() => provider.requests.length, patience).toBe(2);
  const focus = await first.page.evaluate(() => document.activeElement?.ariaLabel);
  expect(focus).toBe('Connection setup workspace'); // the button is folded away
  await first.page.close();
  const journey = await Journey.open(working);
  const { page } = journey;
  await journey.press('Continue setup');
  await page.getByRole('button', { name: 'Stop current work' }).waitFor();
  await journey.photograph('assisted');
  goOn();

  const answer = page.getByRole('region', { name: 'Latest setup message' });
  await answer.getByText('Please review the').waitFor(patience);
  await journey.photograph('review');
  await journey.type('Setup reply', 'Is it safe?');
  provider.say('It only reads.');
  await journey.press('Send reply');
  await answer.getByText('It only reads.').waitFor(patience);
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Send reply');
  await page.getByRole('region', { name: 'Connection setup workspace' }).focus();
  await journey.insist('Enable reviewed integration');
  await journey.insist('Prepare connection');
  await page.getByRole('checkbox', { name: 'Read Tracker' }).waitFor(patience);
  await journey.photograph('access');
  await journey.insist('Allow');
  await journey.insist('Enable for setup assistant');
  const { connections } = await data('connections.list');
  const reading = { call: 'connector_read', arguments: { id: connections[0].id, operation: 'items' } };
  provider.script([reading], [{ text: 'One item: First.' }]);
  await journey.type('Test target', 'All "open" items');
  await journey.insist('Test read access');
  await answer.getByText('One item: First.').waitFor(patience);
  expect((await calls()).map(({ command }) => command)).toContain('items');

  await journey.insist('Review trial results');
  await journey.reach('combobox', 'Completed setup trial');
  await page.keyboard.press('Enter');
  await page.getByRole('option').last().press('Enter');
  await journey.insist('Show trial result');
  await page.getByRole('region', { name: 'Trial result' }).waitFor(patience);
  await journey.photograph('result');
  await journey.insist('This result meets my task');
  await journey.insist('Finish setup');
  await page.getByRole('button', { name: 'Done — all connections' }).waitFor(patience);
  await journey.photograph('complete');
  await journey.press('Done — all connections');
  await page.getByRole('article', { name: 'Saved connection Tracker' }).getByText('Available').waitFor();
});
