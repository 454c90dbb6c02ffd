import { expect, onTestFinished, test } from 'vitest';
import { piPaths } from '../../src/contracts/paths.js';
import { API_KEY } from '../execution/workbench.js';
import { startDesktop } from '../kit/desktop.js';
import { startScriptedProvider } from '../kit/scripted-provider.js';
import { writeModelsFile } from '../kit/scripted-provider-models.js';

test('the user puts the assistant to the test, closes the window, and finds the result', async () => {
  const provider = await startScriptedProvider();
  onTestFinished(() => provider.close());
  const { application, window } = await openDesktop(provider.url);
  const page = await window('Ulmira');
  const card = page.getByRole('region', { name: 'Agent capability test' });
  const open = async () => {
    await page.getByRole('tab', { name: 'Configuration' }).click();
    await page.getByRole('navigation', { name: 'Settings categories' }).getByText('Advanced').click();
    await card.getByRole('button', { name: 'Review optional test' }).click();
  };
  await open();
  await card.getByRole('combobox', { name: 'Evaluation Agent' }).waitFor();
  let answer = () => {};
  const asked = new Promise<void>((resolve) => {
    answer = resolve;
  });
  provider.script([{ wait: asked }, { text: 'I have changed it.' }]);
  await card.getByRole('button', { name: 'Preview test' }).click();
  await card.getByText('1 trial. Starts only when you choose Run.').waitFor();
  await card.getByRole('button', { name: 'Run test with provider usage' }).dblclick();
  await card.getByText('running: 0/1 trials').waitFor();
  await page.getByRole('button', { name: 'Cancel', exact: true }).click();
  await expect.poll(() => provider.requests.length, { timeout: 60_000 }).toBe(1);
  answer();

  await open();
  await card.getByRole('button', { name: 'Latest result' }).click();
  await card.getByText('completed: 1/1 trials').waitFor();
  await card.getByText('0/1 passed, 1 failed, 0 blocked/incomplete.').waitFor();
  const { reports } = await application.ask('evaluations.history', { agentId: 'dar-idovad' });
  expect(reports).toHaveLength(1);
});

async function openDesktop(url: string) {
  const desktop = await startDesktop({ OPENAI_API_KEY: API_KEY }, ({ directory }) =>
    writeModelsFile(piPaths(directory).agentDir, url),
  );
  const profile = { provider: 'openai', model: 'scripted', thinkingLevel: 'off' } as const;
  await desktop.application.ask('settings.update', { modelProfiles: { high: profile, medium: profile, low: profile } });
  return { application: desktop.application, window: (title: string) => desktop.window(title) };
}
