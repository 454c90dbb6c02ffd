import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import type { GuidanceChangeSchema, GuidanceSnapshotSchema } from '../../../contracts/agents/guidance.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { ask } from '../../shared/chat-target.js';
import { ChatHost } from '../chat-host.fixture.js';
import { ChatScreen } from '../chat-screen.fixture.js';

async function open() {
  const host = new ChatHost();
  const item = { id: 'week', title: 'Weekly plan', prompt: 'Plan my week', icon: 'bot' };
  let guidance: GuidanceSnapshotSchema = {
    agentId: ask.id,
    revision: '0'.repeat(64),
    groups: [{ title: 'Plans', icon: 'bot', items: [item, { id: 'day', prompt: 'Plan my day', icon: 'bot' }] }],
    quickPromptIds: [],
  };
  const changes: GuidanceChangeSchema[] = [];
  host.answers['agents.guidance.read'] = () => guidance;
  host.answers['agents.guidance.title'] = () => ({ title: 'Monthly plan' });
  host.answers['agents.guidance.suggest'] = () => ({ category: null });
  host.answers['agents.guidance.change'] = (change) => {
    changes.push(change as GuidanceChangeSchema);
    if (change.expectedRevision === guidance.revision) return guidance;
    return refusal('AGENT_CONFLICT', 'agents.guidance.change', 'Prompt examples changed. Reopen the menu and retry.');
  };
  const chat = new ChatScreen(await openPage({ host }));
  const menu = chat.page.getByRole('dialog', { name: 'Prompt examples' });
  return {
    ...{ host, chat, menu, changes },
    open: async () => {
      await chat.button('Prompt examples').click();
      await menu.waitFor();
    },
    changeElsewhere: () => {
      guidance = { ...guidance, revision: '1'.repeat(64) };
    },
  };
}

test('an example goes to where the caret is, and counts when it is sent', async () => {
  const { host, chat, menu, open: openMenu } = await open();
  host.answers['agents.guidance.record'] = ({ agentId }) => ({ agentId, quickPromptIds: [] });
  await chat.input.fill('Hello');
  await openMenu();
  await menu.getByRole('button', { name: 'Plans 2' }).click();
  await photograph(chat.page, host, 'prompt-examples');
  await menu.getByRole('button', { name: 'Plan my day' }).click();
  await expect.poll(() => chat.input.evaluate((input) => input === document.activeElement)).toBe(true);
  expect(await chat.input.inputValue()).toBe('Hello\nPlan my day');
  await chat.input.press('Enter');
  await expect
    .poll(() => host.requests.at(-1)?.operation === 'agents.guidance.record' || host.count('agents.guidance.record'))
    .toBeTruthy();
  expect(host.requests.find(({ operation }) => operation === 'agents.guidance.record')?.input).toMatchObject({
    agentId: ask.id,
    promptId: 'day',
  });
});

test('a new example is saved after a review; when others have changed, opening the menu again helps', async () => {
  const { chat, menu, changes, open: openMenu, changeElsewhere } = await open();
  const add = async () => {
    await menu.getByRole('button', { name: 'Add prompt example' }).click();
    await chat.page.keyboard.type('Plan my month');
    await menu.getByRole('button', { name: 'Review title and category' }).click();
    await menu.getByRole('combobox', { name: 'Category' }).click();
    await chat.page.getByRole('option', { name: 'Create a new category' }).click();
    const name = menu.getByRole('textbox', { name: 'Category name' });
    await expect.poll(() => name.evaluate((field) => field === document.activeElement)).toBe(true);
    await chat.page.keyboard.type(' Months ');
    await menu.getByRole('button', { name: 'Confirm and save' }).click();
  };
  await openMenu();
  await menu.getByRole('button', { name: 'Plans 2' }).waitFor();
  changeElsewhere();
  await add();
  await menu.getByRole('alert').getByText('Reopen the menu and retry.').waitFor();
  await menu.getByRole('button', { name: 'Confirm and save' }).click();
  await expect.poll(() => changes.length).toBe(2);
  await chat.page.keyboard.press('Escape');
  await openMenu();
  await expect.poll(() => menu.getByRole('button', { name: 'Plans 2' }).count()).toBe(1);
  await add();
  await menu.getByRole('button', { name: 'Plans 2' }).waitFor();
  const [first, second, third] = changes;
  expect(first).toMatchObject({ action: 'add', title: 'Monthly plan', category: 'Months', prompt: 'Plan my month' });
  expect([second?.promptId === first?.promptId, third?.promptId === first?.promptId]).toEqual([true, false]);
});
