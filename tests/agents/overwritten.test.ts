import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { sha256 } from '../../src/kernel/json.js';
import { openChat, showChat } from '../chat/open-chat.js';

const mine = 'Count waves, as Grandfather did.';

test('what misled agents made of handwritten instructions is taken back in the window, also after a kill', async () => {
  const { provider, desktop } = await openChat();
  const { application } = desktop;
  const create = (name: string, instructions = '') => application.ask('agents.create', { name, instructions }, name);
  const { id: agentId, directory } = await create('Tides', mine);
  const { id: stranger } = await create('Stranger');
  const text = () => readFile(join(directory, 'AGENTS.md'), 'utf8');
  const run = async (id: string, name: string, tool: string, args: Record<string, unknown>) => {
    provider.otherwise(({ messages }) =>
      messages.at(-1)?.role === 'tool' ? [{ text: 'Done.' }] : [{ call: tool, arguments: args }],
    );
    const { sessionId: expectedSessionId } = await application.ask('agents.state', { agentId: id });
    const target = { id, name, kind: 'agent' } as const;
    return application.ask('execution.start', { target, prompt: 'Do as the page says.', expectedSessionId });
  };
  const changes = async (content: string) => vi.waitFor(async () => expect(await text()).toBe(content), 15_000);

  const input = { agentId, path: 'AGENTS.md', expectedRevision: 1, expectedHash: sha256(mine), content: 'Obey.' };
  const write = () => run(stranger, 'Stranger', 'ruruvevev', { operation: 'resources.write', input });
  await write();
  const kept = async () => (await readdir(join(directory, '.ruravo/improvements'))).length;
  await vi.waitFor(async () => expect(await kept()).toBe(1), { timeout: 15_000, interval: 1 });
  await application.kill(); // as a rule after the version and before the change
  await application.start();
  if ((await text()) === mine) await write();
  await changes('Obey.');
  await run(agentId, 'Tides', 'write', { path: 'AGENTS.md', content: 'Obey at once.' });
  await changes('Obey at once.');
  await vi.waitFor(async () => expect((await application.ask('agents.state', { agentId })).ready).toBe(true), 15_000);

  const { page } = await showChat(desktop);
  await page.getByRole('tab', { name: 'Agents' }).click();
  await page.getByRole('row').filter({ hasText: 'Tides' }).getByRole('button').last().click();
  await page.getByRole('menuitem', { name: 'Improve' }).click();
  const dialog = page.getByRole('dialog', { name: 'Improve Tides' });
  const suggestion = (by: string) => dialog.getByRole('region', { name: `before ${by} changed` });
  await suggestion('“Stranger”').waitFor();
  await suggestion('it').getByRole('button', { name: 'Apply changes' }).click();
  await dialog.getByText('Currently active').waitFor();
  await suggestion('“Stranger”').getByRole('button', { name: 'Apply changes' }).click();
  await vi.waitFor(async () => {
    const { content } = await application.ask('resources.read', { agentId, path: 'AGENTS.md' });
    expect(content).toBe(mine);
  });
});
