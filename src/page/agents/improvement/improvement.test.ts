import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { AgentsScreen } from '../agents-screen.fixture.js';
import { agentId, ImprovementHost, review } from './improvement-host.fixture.js';

/** The dialog as a person opens it from the row of the agent. */
async function openDialog(host = new ImprovementHost()) {
  const page = await openPage({ host });
  const agents = await new AgentsScreen(page).open();
  await agents.choose('Network Query', 'Improve');
  const dialog = page.getByRole('dialog', { name: 'Improve Network Query' });
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click();
  const sent = (operation: string) => host.requests.filter((request) => request.operation === operation);
  return { host, page, dialog, press, sent };
}

test('a problem becomes a suggestion, which is applied, tried and taken back', async () => {
  const { host, page, dialog, press, sent } = await openDialog();
  await dialog.getByText('No saved improvements yet.').waitFor();
  await photograph(page, host, 'improve-empty');
  await dialog.getByLabel('What should improve?').fill(' It counts wrongly. ');
  host.answers['agents.improvements.evolve'] = () =>
    refusal('RUNTIME_UNAVAILABLE', 'agents.improvements.evolve', 'The model is silent.');
  await press('Generate suggestion');
  await dialog.getByText('Your request is preserved.').waitFor();
  expect(await dialog.getByLabel('What should improve?').inputValue()).toBe(' It counts wrongly. ');

  let answer = () => {};
  host.answers['agents.improvements.evolve'] = async () => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    host.propose(review.summary);
    return review;
  };
  await dialog.getByRole('button', { name: 'Generate suggestion' }).press('Enter');
  await dialog.getByText('Elapsed: 1s').waitFor();
  expect(await dialog.locator('button:focus').textContent()).toBe('Reviewing…');
  await photograph(page, host, 'improve-running');
  await page.keyboard.press('Escape');
  answer();
  await dialog.getByText('Suggestion ready — review before applying').waitFor();
  expect(sent('agents.improvements.evolve').at(-1)?.input).toEqual({
    ...{ agentId, expectedRevision: 1, request: 'It counts wrongly.', reason: 'It counts wrongly.' },
    ...{ autoApply: false, reviewOnly: false },
  });

  await press('Review changes');
  await dialog.getByText('Count the uplinks of the north campus.').waitFor();
  await dialog.getByLabel('Changes in How this Agent works').getByText('Count uplinks twice.').waitFor();
  await dialog.getByText('Skill: old').last().scrollIntoViewIfNeeded();
  await photograph(page, host, 'improve-details');
  await dialog.getByRole('button', { name: 'Apply changes' }).press('Enter');
  await dialog.getByText('Changes applied. Try the updated Agent next.').waitFor();
  await dialog.getByText('Currently active').waitFor();
  expect(await dialog.getByRole('region', { name: 'Saved changes' }).and(page.locator(':focus')).count()).toBe(1);
  expect(sent('agents.improvements.inspect').length).toBeGreaterThan(1);
  await press('Hide changes');
  await photograph(page, host, 'improve-applied');

  await press('Restore previous version');
  const question = page.getByRole('alertdialog');
  host.answers['agents.improvements.rollback'] = () =>
    refusal('AGENT_CONFLICT', 'agents.improvements.rollback', 'Original resource files changed.');
  const restore = question.getByRole('button', { name: 'Restore previous version' });
  await restore.click();
  await question.getByText('Original resource files changed.').waitFor();
  await photograph(page, host, 'improve-question');
  await question.getByRole('button', { name: 'Cancel' }).click();
  await dialog.getByText('Could not confirm the version change.').waitFor();
  await dialog.getByText('Original resource files changed.').waitFor();

  host.answers['agents.newSession'] = () => ({ agentId, sessionId: null, ready: true }) as never;
  host.agents = host.agents.map((agent) => ({ ...agent, defaultTask: ' Count the uplinks. ' }));
  await press('Try updated Agent');
  await dialog.waitFor({ state: 'detached' });
  await expect.poll(() => page.locator('textarea:focus').inputValue()).toBe('Count the uplinks.');
  expect(sent('execution.start')).toEqual([]);
});

test('a request that was not sent outlasts a stray click, the dialog and the window', async () => {
  const { page, dialog } = await openDialog();
  const field = dialog.getByLabel('What should improve?');
  await field.fill('It counts wrongly.');
  await page.mouse.click(5, 5);
  expect(await field.inputValue()).toBe('It counts wrongly.');
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  await page.reload();
  const agents = await new AgentsScreen(page).open();
  const stopClock = (at: number) => page.evaluate((at) => Object.assign(performance, { now: () => at }), at);
  await stopClock(-2_000); // no computer is too slow for what follows, or too fast
  await agents.choose('Network Query', 'Improve');
  await field.waitFor();
  await page.mouse.down(); // the second one of a double click, beside the dialog
  await page.mouse.up();
  await dialog.getByRole('button', { name: 'Close' }).last().dispatchEvent('click', { detail: 2 }); // or in it
  const focused = page.locator('textarea:focus');
  expect(await focused.inputValue()).toBe('It counts wrongly.');
  await focused.fill('');
  await stopClock(-1_000);
  await dialog.getByRole('heading').first().click();
  await page.mouse.click(5, 5); // as when the first one has made the dialog smaller
  await page.evaluate(() => Reflect.deleteProperty(performance, 'now'));
  await field.waitFor();
  await page.mouse.click(5, 5);
  await dialog.waitFor({ state: 'detached' });
});

test('earlier versions are offered where they are any, and only for the agent as it is', async () => {
  const host = new ImprovementHost();
  const trial = '00000000-0000-4000-8000-00000000000a';
  host.trials.set(trial, 'succeeded');
  const gone = '00000000-0000-4000-8000-00000000000b';
  const commits = { appliedCommit: 'a'.repeat(40), beforeCommit: 'b'.repeat(40) };
  host.propose('UnifiedEngine: recipe=x', { ...commits, status: 'superseded', trialExecutionIds: [trial, gone] });
  host.propose('Newer', { status: 'applied', active: true, appliedCommit: 'c'.repeat(40) });
  const { page, dialog, sent } = await openDialog(host);
  const old = dialog.getByRole('region', { name: 'Improvement: Updated Model profile, How this Agent works' });
  await old.getByText('Trial finished.').waitFor();
  await old.getByText('Trial: unavailable').waitFor();
  expect(await dialog.getByLabel('What should improve?').count()).toBe(0);
  await photograph(page, host, 'improve-history');
  await old.getByRole('button', { name: 'Restore initial version' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Restore initial version' }).click();
  await old.getByRole('button', { name: 'Review changes' }).click();
  await old.getByText('Proposed trial').waitFor();
  await dialog.getByText('Selected version restored.').waitFor();
  expect(sent('agents.improvements.restore')).toMatchObject([
    { input: { commit: commits.beforeCommit, reason: 'User restored initial state before: UnifiedEngine: recipe=x' } },
  ]);
  expect(sent('execution.status')).toHaveLength(2);

  host.propose('From a window that was closed');
  host.send('onAgentStateChanged', { workspaceDirectory: null, agentId, kind: 'changed' });
  await dialog.getByText('From a window that was closed').waitFor();

  host.answers['agents.improvements.list'] = () => ({
    ...{ improvements: host.improvements.map((entry) => ({ ...entry, currentRevision: 9 })) },
    ...{ nextOffset: null, complete: true },
  });
  host.send('onAgentStateChanged', { workspaceDirectory: null, agentId, kind: 'changed' });
  host.agents = host.agents.map((agent) => ({ ...agent, revision: agent.revision + 1 }));
  await dialog.getByRole('button', { name: 'Restore this version', disabled: true }).first().waitFor();
});

test('of a long history the newest entries are there at once, and the others follow', async () => {
  const host = new ImprovementHost();
  for (let number = 1; number <= 200; number++) host.propose(`Suggestion ${number}`);
  const answer = host.answers['agents.improvements.list'];
  let goOn = () => {};
  const others = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  host.answers['agents.improvements.list'] = async (input) => {
    if ((input.offset ?? 0) > 100) await others;
    return answer?.(input) as never;
  };
  const { dialog } = await openDialog(host);
  await dialog.getByText('Suggestion 200', { exact: true }).waitFor();
  expect(await dialog.getByText('Suggestion 1', { exact: true }).count()).toBe(0);
  goOn();
  await dialog.getByText('Suggestion 1', { exact: true }).scrollIntoViewIfNeeded();
  await dialog.getByText('Suggestion 2', { exact: true }).waitFor();
  expect(await dialog.getByRole('listitem').count()).toBeLessThan(50);
});
