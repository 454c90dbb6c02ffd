import { expect, onTestFinished, test, vi } from 'vitest';
import { defaultModelProfile } from '../../src/contracts/models/provider.js';
import { piPaths } from '../../src/contracts/paths.js';
import { AgentsScreen } from '../../src/page/agents/agents-screen.fixture.js';
import { runClient } from '../kit/client.js';
import { startDesktop } from '../kit/desktop.js';
import { startScriptedProvider } from '../kit/scripted-provider.js';
import { writeModelsFile } from '../kit/scripted-provider-models.js';
import { wholeText } from '../kit/whole-text.js';

/** A window with one agent of the user's own. Only its model follows a script. */
async function openWindow() {
  const provider = await startScriptedProvider();
  onTestFinished(() => provider.close());
  const { provider: name, model: id } = defaultModelProfile;
  const desktop = await startDesktop({ OPENROUTER_API_KEY: 'sk-scripted-0123456789abcdef' }, ({ directory }) =>
    writeModelsFile(piPaths(directory).agentDir, provider.url, [{ provider: name, id }]),
  );
  const { application } = desktop;
  const { id: agentId } = await application.ask('agents.create', { name: 'Reporter' }, 'reporter');
  const agents = await new AgentsScreen(await desktop.window('Ulmira')).open();
  return { provider, application, agentId, agents, page: agents.page };
}

test('settings that are saved in the window and on the command line at once both hold', async () => {
  const { application, agentId, agents, page } = await openWindow();
  await agents.choose('Reporter', 'Settings');
  await page.getByRole('navigation', { name: 'Settings categories' }).getByText('Tools and permissions').click();
  await page.getByLabel('Write files').uncheck();
  const patch = { inputs: [application.directory], tier: 'high' };
  const update = JSON.stringify({ agentId, expectedRevision: 1, patch });
  const { exitCode } = await runClient(['call', 'agents.update', update], { variables: application.variables });
  expect(exitCode).toBe(0);
  await page.getByText('This Agent was changed elsewhere.').waitFor();
  await agents.button('Save').click();
  await page.getByRole('alert').getByText('Agent changed.').waitFor();
  await agents.button('Reload details').click();
  await page.getByRole('list', { name: 'Allowed input paths' }).getByText(application.directory).waitFor();
  await agents.button('Save').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  const text = await wholeText((offset) => application.ask('agents.inspect', { agentId, offset }));
  const { resourceSelection, ...agent } = JSON.parse(text);
  expect(agent).toMatchObject({ revision: 3, ...patch });
  expect(resourceSelection.tools).toEqual(expect.arrayContaining(['read', 'edit']));
  expect(resourceSelection.tools).not.toContain('write');
});

test('what an agent did can be looked at and taken along', async () => {
  const { provider, application, agentId, agents, page } = await openWindow();
  provider.script(
    [{ call: 'write_output', arguments: { path: 'uplinks.md', content: '# Uplinks' } }],
    [{ text: 'All uplinks are stable.' }],
  );
  const target = { id: agentId, name: 'Reporter', kind: 'agent' } as const;
  const { id } = await application.ask('execution.start', { target, prompt: 'Report', expectedSessionId: null }, 'run');
  await vi.waitFor(async () =>
    expect(await application.ask('execution.status', { executionId: id })).toMatchObject({ status: 'succeeded' }),
  );
  await agents.choose('Reporter', 'Analyse');
  const dialog = page.getByRole('dialog', { name: /^Reporter · / });
  await dialog.getByRole('button', { name: 'write_output', exact: true }).waitFor();
  await dialog.getByRole('region', { name: 'Saved result' }).getByText('Uplinks').first().waitFor();
  const [report] = await Promise.all([
    page.waitForEvent('download'),
    dialog.getByRole('button', { name: 'Export report' }).click(),
  ]);
  expect(report.suggestedFilename()).toBe(`execution-${id}.en.md`);
});
