import { execFileSync } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openChat } from '../chat/open-chat.js';
import type { Application } from '../kit/application.js';
import { wholeText } from '../kit/whole-text.js';

const agent = {
  name: 'Counter',
  instructions: 'Count the lines of the list.',
  defaultTask: 'How many lines has "a, b, c"?',
};
const better = 'Count the lines of the list, the last one too.';

test('an agent that counts wrongly gets better in the window, and can go back', async () => {
  const { chat, provider, desktop } = await openChat();
  const { application } = desktop;
  const { page } = chat;
  const { id: agentId } = await application.ask('agents.create', agent, 'counter');
  provider.otherwise(({ messages, prompt }) => {
    const knows = messages.some(({ text }) => text.includes('the last one too'));
    if (!prompt.includes('evolution engine')) return [{ text: knows ? 'There are 3 lines.' : 'There are 2 lines.' }];
    const answer = { reviewSummary: 'Counts the last line too.', reviewOnly: false, updatedAgentsMd: better };
    return [{ text: `\`\`\`json\n${JSON.stringify(answer)}\n\`\`\`` }];
  });
  await page.getByRole('tab', { name: 'Agents' }).click();
  const row = page.getByRole('row').filter({ hasText: 'Counter' });
  await row.getByRole('button', { name: 'Run' }).click();
  const conversation = page.getByRole('region', { name: 'Chat with Counter' });
  await conversation.getByText('There are 2 lines.').waitFor();
  await conversation.getByRole('button', { name: 'Improve this result' }).click();

  const dialog = page.getByRole('dialog', { name: 'Improve Counter' });
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click();
  await dialog.getByText('Selected answer included as evidence.').waitFor();
  await dialog.getByLabel('What should improve?').fill('It was 3 lines.');
  await press('Generate suggestion');
  await dialog.getByText('Suggestion ready — review before applying').waitFor();
  await press('Review changes');
  await dialog.getByText(better).first().waitFor();
  await press('Apply changes');
  await dialog.getByText('Currently active').waitFor();
  await press('Try updated Agent');
  await dialog.waitFor({ state: 'detached' });
  await conversation.locator('textarea:focus').press('Enter');
  await conversation.getByText('There are 3 lines.').waitFor();

  await conversation.getByRole('button', { name: 'Improve', exact: true }).click();
  const { directory } = await detailsOf(application, agentId);
  await writeFile(join(directory, 'AGENTS.md'), 'Mine.');
  const confirm = (name: string) => page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click();
  await press('Restore previous version');
  await confirm('Restore previous version');
  await page.getByRole('alertdialog').getByText('no files were overwritten').waitFor();
  await writeFile(join(directory, 'AGENTS.md'), agent.instructions);
  await confirm('Restore previous version');
  await dialog.getByText('Currently using the restored version.').waitFor();
  await press('Restore this version');
  await confirm('Restore this version');
  await dialog.getByText('Currently active').waitFor();

  const { harnessCommit } = await detailsOf(application, agentId);
  const git = (...args: string[]) =>
    execFileSync('git', args, { cwd: join(directory, '.ruravo/harness.git'), encoding: 'utf8', stdio: 'pipe' });
  expect(
    git('log', '--format=%s', harnessCommit)
      .replace(/[0-9a-f]{40}/, '…')
      .trim()
      .split('\n'),
  ).toEqual([
    'Restore Agent version …',
    'Rollback: Counts the last line too.',
    'Apply: Counts the last line too.',
    'Before: Counts the last line too.',
  ]);
  expect(git('fsck', '--strict')).not.toMatch(/error|missing/);
});

const detailsOf = async (application: Application, agentId: string) =>
  JSON.parse(await wholeText((offset) => application.ask('agents.inspect', { agentId, offset })));
