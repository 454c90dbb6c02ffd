import type { Page } from 'playwright-core';
import type { PageEvents } from '../../src/contracts/desktop/page-bridge.js';
import type { FakeDesktop } from '../../src/desktop/desktop.fixture.js';
import { FakeHost } from '../../src/page/shared/bridge.fixture.js';
import { openPage } from '../kit/browser.js';

/** The main window of a host in this process, shown by a real browser. */
export async function openLiveWindow(desktop: FakeDesktop): Promise<{ page: Page; host: FakeHost }> {
  const window = desktop.windows.all[0];
  if (!window) throw new Error('The host has opened no window.');
  const host = new FakeHost();
  const { name } = (window as ReturnType<FakeDesktop['window']>).options;
  Object.assign(host.object, { invoke: (request: unknown) => desktop.call(name, 'invoke', request) });
  Object.assign(window, { send: async (event: keyof PageEvents, payload: never) => host.send(event, payload) });
  return { page: await openPage({ host }), host };
}
