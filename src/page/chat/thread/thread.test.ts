import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { ask } from '../../shared/chat-target.js';
import { ChatHost } from '../chat-host.fixture.js';
import { ChatScreen } from '../chat-screen.fixture.js';

const answer = (id: string, text: string) => ({ id, text, kind: 'reply', executionId: `x-${id}` }) as const;

test('an answer that nobody can draw is shown as it was written, and the others as ever', async () => {
  const host = new ChatHost();
  const deep = `${'- '.repeat(2_000)}x`;
  host.save(ask.id, 's1', [
    answer('a', '**Before**'),
    answer('b', deep),
    answer('c', `${'>'.repeat(4_000)} deep`),
    { id: 'u', role: 'user', text: 'A broken one', files: [null] } as never,
    answer('d', '**After**'),
  ]);
  const chat = new ChatScreen(await openPage({ host, mayFail: true }));
  await chat.log.locator('strong').getByText('After').waitFor();
  await chat.log.locator('strong').getByText('Before').waitFor();
  await chat.log.getByText(deep).waitFor();
  const broken = chat.log.getByRole('article').filter({ hasText: 'A broken one' });
  expect(await broken.getByRole('button').count()).toBe(0);
});

test('until its first word the agent says what it does, and can be told more', async () => {
  const host = new ChatHost();
  const chat = new ChatScreen(await openPage({ host }));
  await chat.send('Look at the logs');
  const request = { id: 'u1', role: 'user', text: 'Look at the logs', executionId: 'e1' } as const;
  host.say({ type: 'conversation', phase: 'start', message: request });
  host.say({
    type: 'progress',
    label: 'Next attempt at 12:30:05: The provider is busy.',
    activity: { category: 'think', status: 'running' },
  });
  await chat.replies.getByText('Next attempt at 12:30:05: The provider is busy.').waitFor();
  await photograph(chat.page, host, 'chat-waiting');
  await chat.input.fill('Only those of today');
  expect(await chat.button('Insert message').isEnabled()).toBe(true);
  host.send('onSettingsChanged', { ...host.settings, uiLanguage: 'zh-TW' });
  await chat.page.getByRole('article').getByText('將於 12:30:05 再試一次').waitFor();
});

test('a long conversation is one stop for Tab, with arrows among its messages', async () => {
  const host = new ChatHost();
  const turns = Array.from({ length: 30 }, (_, n) => [
    { id: `u${n}`, role: 'user', text: `Question ${n}` } as const,
    answer(`a${n}`, `Answer ${n}, see [the log](https://log.example/${n}).`),
  ]);
  host.save(ask.id, 's1', turns.flat());
  const chat = new ChatScreen(await openPage({ host }));
  const { page } = chat;
  await chat.log.getByText('Question 0', { exact: true }).waitFor({ state: 'attached' });
  await chat.input.focus();
  const focused = () => page.evaluate(() => document.activeElement?.textContent || document.activeElement?.ariaLabel);

  await page.keyboard.press('Shift+Tab');
  expect(await focused()).toContain('Answer 29');
  await page.keyboard.press('ArrowUp');
  expect(await focused()).toBe('Question 29');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Tab'); // whoever is in a message finds all that is in it
  expect(await focused()).toBe('Copy message');
  await chat.input.focus();
  await page.keyboard.press('Shift+Tab');
  expect(await focused()).toContain('Answer 28');
  await page.keyboard.press('Shift+Tab');
  expect(await chat.log.evaluate((log) => log.contains(document.activeElement))).toBe(false);
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  expect(await chat.input.evaluate((input) => input === document.activeElement)).toBe(true);
});

test('a conversation that takes long shows that it loads', async () => {
  const host = new ChatHost();
  host.save(ask.id, 's1', [answer('a', 'Here')]);
  const { 'sessions.read': read } = host.answers;
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  host.answers['sessions.read'] = async (input) => {
    await released;
    return (await read?.(input)) as never;
  };
  const chat = new ChatScreen(await openPage({ host }));
  await chat.log.getByRole('status').getByText('Loading conversation…').waitFor();
  release();
  await chat.log.getByText('Here').waitFor();
});

test('tasks have names, links of the application are text, and the words of wide tables stay whole', async () => {
  const host = new ChatHost();
  const heads = Array.from({ length: 12 }, (_, n) => `Temperature${n}`);
  const row = (cells: string[]) => `| ${cells.join(' | ')} |\n`;
  const table = row(heads) + row(heads.map(() => '-')) + row(heads.map((head) => `${head}Unstable`));
  host.save(ask.id, 's1', [
    answer(
      'a',
      `- [x] Logs **read**\n  - [ ] Power\n\n[A report](https://ulmira.invalid/#outputPreview=a.md)\n\n${table}`,
    ),
  ]);
  const chat = new ChatScreen(await openPage({ host }));
  expect(await chat.log.getByRole('checkbox', { name: 'Logs read', exact: true }).isChecked()).toBe(true);
  expect(await chat.log.getByRole('checkbox', { name: 'Power', exact: true }).isChecked()).toBe(false);
  await chat.log.getByText('A report').waitFor();
  expect(await chat.log.getByRole('link').count()).toBe(0);
  const cell = chat.log.getByRole('cell', { name: 'Temperature0Unstable' });
  expect(await cell.evaluate((element) => element.clientHeight)).toBeLessThan(40);
  await photograph(chat.page, host, 'chat-wide-table');
});
