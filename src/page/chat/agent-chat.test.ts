import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../tests/kit/browser.js';
import { refusal } from '../shared/bridge.fixture.js';
import { ask } from '../shared/chat-target.js';
import { ChatHost } from './chat-host.fixture.js';
import { ChatScreen } from './chat-screen.fixture.js';

type Pieces = Parameters<ChatHost['save']>[2];

const eventually = <Value>(read: () => Promise<Value> | Value) => expect.poll(read, { timeout: 10_000 });

const openChat = async (host: ChatHost) => new ChatScreen(await openPage({ host }));

const said = (count: number): Pieces =>
  Array.from({ length: count }, (_, index) => ({
    id: `m${index}`,
    role: index % 2 ? 'assistant' : 'user',
    text: index % 2 ? `Answer ${index}: **all** is well.\n\n- one\n- two` : `Question ${index}`,
    ...(index % 2 && { kind: 'reply', executionId: `x${index}`, executionStatus: 'succeeded', resultOwner: true }),
  })) as Pieces;

test('a message is sent with Enter, and answered word by word', async () => {
  const host = new ChatHost();
  const chat = await openChat(host);
  await chat.page.getByRole('heading', { name: 'What would you like to do?' }).waitFor();
  await photograph(chat.page, host, 'chat-empty');
  const place = () => chat.button('New session').boundingBox();
  const before = await place();

  // An input method takes Enter to end a word. Older browsers tell so by the code alone.
  await chat.input.fill('重啟');
  await chat.input.dispatchEvent('keydown', { key: 'Enter', isComposing: true });
  await chat.input.dispatchEvent('keydown', { key: 'Enter', keyCode: 229 });
  await chat.input.press('Shift+Enter');
  await chat.input.pressSequentially('了嗎？');
  expect(host.count('execution.start')).toBe(0);
  await chat.input.press('Enter');
  await chat.log.getByText('重啟\n了嗎？').waitFor();
  expect(await chat.input.inputValue()).toBe('');
  await chat.page.getByRole('status').getByText('Agent is running').waitFor();
  await photograph(chat.page, host, 'chat-first-message');
  expect(await place()).toEqual(before); // the button that tells of the run has come beside it

  await chat.input.fill('And');
  await chat.input.press('Enter'); // there is a button for each way of saying more
  expect(await chat.input.inputValue()).toBe('And');

  host.say({ type: 'thinking', phase: 'start', text: 'The logs know.' });
  host.say({ type: 'text', delta: 'Three switches **restarted**, see [the log](https://log.example/1) and <b>' });
  const reply = chat.replies.last();
  await reply.getByText('Three switches restarted, see the log and <b>').waitFor();
  await reply.getByRole('button', { name: 'Model thinking' }).click();
  await reply.getByText('The logs know.').waitFor();
  await photograph(chat.page, host, 'chat-thinking');
  expect(await reply.getByRole('link', { name: 'the log' }).getAttribute('target')).toBe('_blank');
  expect(await chat.button('Copy message').count()).toBe(0);

  host.save(ask.id, 's1', [
    { id: 'u1', role: 'user', text: '重啟\n了嗎？', executionId: 'e1' },
    { id: 'a1', text: 'Three switches.', kind: 'reply', executionId: 'e1', executionStatus: 'succeeded' },
  ]);
  host.end('completed');
  await chat.page.getByRole('status').getByText('Completed').waitFor();
  await chat.replies.last().getByRole('button', { name: 'Edit in composer' }).click();
  await eventually(() => chat.input.inputValue()).toBe('And\n\nThree switches.');
  const selection = () => chat.page.evaluate(() => getSelection()?.toString());
  await eventually(selection).toBe('Three switches.');
});

test('the end of a long conversation is there at once, and nobody who reads is moved', async () => {
  const host = new ChatHost();
  host.save(ask.id, 's1', said(90));
  const chat = await openChat(host);
  await chat.log.getByText('Answer 89').waitFor();
  const position = () => chat.log.evaluate((log) => log.scrollTop);
  const left = () => chat.log.evaluate((log) => log.scrollHeight - log.clientHeight - log.scrollTop);
  await eventually(() => chat.log.getByRole('article').count()).toBe(90);
  await eventually(left).toBeLessThan(1);
  expect(await chat.log.evaluate((log) => log.scrollWidth - log.clientWidth)).toBe(0);

  await chat.send('Go on');
  const say = async (words: string) => {
    host.say({ type: 'text', delta: `${words}\n\n` });
    await chat.replies.last().getByText(words).waitFor({ state: 'attached' });
  };
  for (let line = 0; line < 40; line++) await say(`Line ${line}.`);
  await eventually(left).toBeLessThan(1);

  await chat.log.hover();
  await chat.page.mouse.wheel(0, -30);
  await eventually(left).toBeGreaterThan(20);
  const read = await position();
  for (let line = 40; line < 60; line++) await say(`Line ${line}.`);
  expect(await position()).toBe(read);

  await chat.page.mouse.wheel(0, 10_000);
  await eventually(left).toBeLessThan(1);
  await say('Line 60.');
  await eventually(left).toBeLessThan(1);

  await chat.log.getByText('Line 60.').selectText(); // which is still being written
  const marked = await position();
  for (let line = 61; line < 70; line++) await say(`Line ${line}.`);
  expect(await position()).toBe(marked);
  expect(await chat.page.evaluate(() => String(getSelection()))).toBe('Line 60.');
  await chat.log.getByText('Line 60.').click();
  await say('Line 70.');
  await eventually(left).toBeLessThan(1);

  await chat.log.getByText('Line 70.').selectText();
  for (let line = 71; line < 100; line++) await say(`Line ${line}.`);
  await chat.page.mouse.wheel(0, 10_000); // away from what is marked
  await eventually(left).toBeLessThan(1);
  await say('Line 100.');
  await eventually(left).toBeLessThan(1);
});

test('tables, lists and code are shown as such, and copied as they were written', async () => {
  const host = new ChatHost();
  host.save(ask.id, 's1', [
    { id: 'u', role: 'user', text: 'What now?' },
    { id: 'a', text: answer, kind: 'reply' },
  ]);
  const chat = await openChat(host);
  await chat.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const clipboard = () => chat.page.evaluate(() => navigator.clipboard.readText());
  await chat.log.getByRole('cell', { name: 'acc-b2-07' }).waitFor();
  expect(await chat.log.evaluate((log) => log.scrollWidth - log.clientWidth)).toBe(0);
  await photograph(chat.page, host, 'chat-markdown');
  await chat.button('Copy code').click();
  await chat.page.getByRole('status').getByText('Code copied').waitFor();
  expect(await clipboard()).toBe(
    'show log | grep "uplink"\n  --last 24h --everything-that-the-switches-of-all-buildings-have-written-since-the-last-restart',
  );
  await chat.button('Copy message').last().click();
  await chat.page.getByRole('status').getByText('Message copied').waitFor();
  expect(await clipboard()).toBe(answer);
});

const answer = `## What the logs say

The uplink of **acc-b2-07** drops every 40 minutes:

| Switch | Restarts | Cause | Now |
| :-- | --: | :-- | :-- |
| acc-a1-03 | 1 | Scheduled firmware update | Stable |
| acc-b2-07 | 14 | Power loss on both supplies, with a warning two seconds before each | Unstable |

1. Look at the power budget
2. Compare with \`acc-b2-06\`
   - same model
   - same load

\`\`\`sh
show log | grep "uplink"
  --last 24h --everything-that-the-switches-of-all-buildings-have-written-since-the-last-restart
\`\`\`

> **注意：**請先備份設定。

- [x] Logs read
- [ ] Power checked, see [the manual](https://manual.example)`;

test('while the agent works, more can be said, and what was not heard comes back', async () => {
  const host = new ChatHost();
  const heard: string[] = [];
  let answer = () => {};
  host.answers['execution.message'] = async ({ executionId, messageId, mode, text }) => {
    heard.push(`${mode}: ${text}`);
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    return { executionId, messageId, mode, status: 'queued' };
  };
  const chat = await openChat(host);
  await chat.input.fill('Compare the switches');
  await chat.button('Send message').dblclick({ delay: 100 }); // "Stop response" takes its place meanwhile
  const [insert, queue] = [chat.button('Insert message'), chat.button('Queue message')];
  await eventually(() => insert.isDisabled()).toBe(true);
  await chat.page.keyboard.type('Only those of building B');
  await insert.click();
  await chat.input.press('End');
  await chat.input.pressSequentially(', please');
  expect(await queue.isDisabled()).toBe(true);
  answer();
  const sent = chat.page.getByRole('list', { name: 'Messages sent while running' });
  await sent.getByText('Insert message · Waiting to be read').waitFor();
  expect(await chat.input.inputValue()).toBe('Only those of building B, please');
  await photograph(chat.page, host, 'chat-steering');

  await queue.click();
  await eventually(() => heard.length).toBe(2);
  answer();
  await sent.getByText('Queue message · Waiting to be read').waitFor();
  expect(await chat.input.inputValue()).toBe('');
  expect(heard).toEqual(['steer: Only those of building B', 'followUp: Only those of building B, please']);

  host.answers['execution.message'] = ({ executionId, messageId, mode }) => ({
    executionId,
    messageId,
    mode,
    status: 'cancelled',
  });
  await chat.button('Stop response').click();
  await photograph(chat.page, host, 'chat-stopping');
  host.end('cancelled');
  await sent.getByRole('listitem').last().getByRole('button', { name: 'Restore draft' }).click();
  await chat.button('Send message').hover();
  await chat.page.mouse.down({ clickCount: 2 }); // the second click on "Stop response", a moment late
  await chat.page.mouse.up({ clickCount: 2 });
  expect(await chat.input.inputValue()).toBe('Only those of building B, please');
  await photograph(chat.page, host, 'chat-stopped');
});

test('a failure explains itself without taking the keyboard from whoever writes', async () => {
  const host = new ChatHost();
  const chat = await openChat(host);
  await chat.send('Restart the switch');
  host.say({ type: 'progress', label: 'Running a command…', activity: { category: 'action', status: 'running' } });
  host.say({ type: 'text', delta: 'I am about to' });
  await chat.replies.getByText('I am about to').waitFor();
  await chat.page.getByRole('button', { name: 'Execution activity: Agent is running' }).click();
  const panel = chat.page.getByRole('dialog', { name: 'Execution activity' });
  await panel.getByText('Writing response…').waitFor();
  await panel.getByRole('button', { name: 'Recent activity' }).click();
  await panel.getByText('Running a command…').waitFor();
  await photograph(chat.page, host, 'chat-activity');
  await panel.getByRole('button', { name: 'Close' }).click();

  await chat.input.focus();
  host.say({ type: 'failed', code: 'EXECUTION_FAILED', message: 'The provider did not answer.' });
  await chat.log.getByRole('alert').getByText('The provider did not answer.').waitFor();
  await chat.page.keyboard.type('Try again');
  expect(await chat.input.inputValue()).toBe('Try again');
  await chat.replies.getByText('Failed').waitFor();
  await photograph(chat.page, host, 'chat-failed');
  expect(await panel.count()).toBe(0); // it would cover the answer
  await chat.page.keyboard.press('Enter');
  await chat.log.getByRole('alert').waitFor({ state: 'detached' });
  await chat.page.keyboard.type('More');
  expect(await chat.input.inputValue()).toBe('More');
});

test('whoever comes back to a draft goes on with it', async () => {
  const chat = await openChat(new ChatHost());
  await chat.input.fill('Half a ');
  await chat.page.reload();
  await eventually(() => chat.input.evaluate((input) => input === document.activeElement)).toBe(true);
  await chat.page.keyboard.type('sentence');
  expect(await chat.input.inputValue()).toBe('Half a sentence');
  await chat.page.keyboard.press('ControlOrMeta+Z');
  expect(await chat.input.inputValue()).toBe('Half a ');
});

test('a conversation that cannot be loaded takes no message until it can', async () => {
  const host = new ChatHost();
  host.save(ask.id, 's1', said(2));
  const { 'sessions.read': read } = host.answers;
  host.answers['sessions.read'] = () => refusal('INTERNAL_ERROR', 'sessions.read', 'The file is damaged.');
  const chat = await openChat(host);
  await chat.page.getByRole('alert').getByText('The file is damaged.').waitFor();
  await chat.input.fill('Hello');
  await chat.input.press('Enter');
  expect(await chat.button('Send message').isDisabled()).toBe(true);
  expect(await chat.input.inputValue()).toBe('Hello');
  await photograph(chat.page, host, 'chat-not-loaded');
  host.answers['sessions.read'] = read;
  await chat.button('Retry').click();
  await chat.log.getByText('Answer 1').waitFor();
  await chat.input.press('Enter');
  await chat.log.getByText('Hello').waitFor();
});

test('six hundred steps stand behind one line, and do not move whoever reads them', async () => {
  const host = new ChatHost();
  const chat = await openChat(host);
  await chat.send('Read everything');
  const step = { role: 'assistant', executionId: 'e1', kind: 'process', activity: true, text: 'File read' } as const;
  for (let n = 0; n < 600; n++) host.say({ type: 'conversation', phase: 'end', message: { ...step, id: `s${n}` } });
  host.say({ type: 'text', messageId: 'a', delta: 'All is read.' });
  await chat.log.getByText('All is read.').waitFor({ timeout: 40_000 });
  await chat.page.getByRole('button', { name: 'Execution process · 600' }).click();
  const top = () => chat.log.evaluate((log) => log.scrollTop);
  expect(await chat.log.getByText('File read').count()).toBe(600);
  const before = await top();
  host.say({ type: 'text', messageId: 'a', delta: '\n\nMore\n\nand more.' });
  await chat.log.getByText('and more.').waitFor();
  expect(await top()).toBe(before);
  await photograph(chat.page, host, 'chat-steps');
});

test('earlier conversations are found, opened and brought back, each with its own draft', async () => {
  const host = new ChatHost();
  const item = {
    preview: 'Which switches?',
    at: '2026-05-14T08:00:00Z',
    origin: 'user',
    status: 'succeeded',
    trashed: false,
  };
  host.save(ask.id, 's1', said(2));
  host.answers['sessions.list'] = ({ query, offset, trash }) => ({
    items: trash
      ? [{ ...item, id: 's3', title: 'Deleted one', trashed: true }]
      : ['Switches', 'Routers']
          .map((title, n) => ({ ...item, id: `s${n + 1}`, title }))
          .filter(({ title }) => title.includes(query ?? '')),
    nextOffset: offset ? null : 5,
  });
  host.answers['sessions.restore'] = () => ({ restored: true });
  const chat = await openChat(host);
  await chat.log.getByText('Answer 1').waitFor();
  await chat.input.fill('For the first one');
  await chat.page.getByLabel('Choose images').setInputFiles({ name: 'a.txt', mimeType: '', buffer: Buffer.from('a') });
  const refusal = chat.page.getByText('Use PNG, JPEG, GIF or WebP images.');
  await refusal.waitFor();

  const recent = chat.button('Recent chats');
  await recent.press('Enter');
  const list = chat.page.getByRole('dialog', { name: 'Recent chats' });
  await list.getByRole('button', { name: /^Switches/ }).waitFor();
  await photograph(chat.page, host, 'chat-recent');
  await chat.page.keyboard.type('Rout');
  await eventually(() => list.getByRole('listitem').count()).toBe(1);
  await chat.page.keyboard.press('ArrowDown');
  await chat.page.keyboard.press('Enter');
  await list.waitFor({ state: 'detached' });
  expect(await recent.evaluate((button) => button === document.activeElement)).toBe(true);
  expect(await chat.input.inputValue()).toBe('');
  expect(await refusal.count()).toBe(0);

  await recent.click();
  await list.getByRole('searchbox').fill('');
  await list.getByRole('button', { name: /^Switches/ }).click();
  await eventually(() => chat.input.inputValue()).toBe('For the first one');
  await recent.click();
  await list.getByRole('button', { name: 'Deleted chats' }).click();
  await list.getByRole('button', { name: /^Deleted one/ }).click();
  await eventually(() => host.requests.map(({ operation }) => operation)).toContain('sessions.restore');
});

test('a request that was passed on is followed from both sides', async () => {
  const host = new ChatHost();
  const chat = await openChat(host);
  const card = await passOn(host, chat);
  host.say({ type: 'text', delta: `${'Power warnings come first. '.repeat(40)}**Then** the rest.` });
  await card.locator('strong').getByText('Then').waitFor({ state: 'attached' });
  await card.getByRole('button', { name: 'Expand response' }).click();
  await photograph(chat.page, host, 'chat-handoff');
  await card.getByText('Power warnings').click(); // reads, and leads nowhere
  await card.getByRole('button', { name: 'Stop task' }).click();
  await card.getByText('Stopping…').waitFor();
  host.end('cancelled');
  await card.getByText('Stopped · response may be incomplete').waitFor();
  expect(await card.getByRole('button', { name: 'Stop task' }).count()).toBe(0);

  await card.getByText('Why does').click();
  const incoming = chat.page.getByRole('region', { name: 'Incoming handoff' });
  await incoming.getByText('From Ask Ulmira').waitFor();
  await photograph(chat.page, host, 'chat-incoming');
  await incoming.getByRole('button', { name: 'Return to original conversation' }).click();
  await card.waitFor();
});

test('a specialist that fails explains itself in both conversations', async () => {
  const host = new ChatHost();
  const chat = await openChat(host);
  const card = await passOn(host, chat);
  await card.getByRole('button', { name: 'View conversation / reply' }).click();
  await chat.page.getByRole('textbox', { name: 'Message Network Query' }).waitFor();
  host.say({ type: 'failed', code: 'EXECUTION_FAILED', message: 'The provider did not answer.' });
  await chat.page.getByRole('alert').getByText('The provider did not answer.').waitFor();
  await chat.page.getByRole('tab', { name: 'Chat' }).click();
  await card.getByText('The provider did not answer.').waitFor();
  await chat.page.getByRole('button', { name: 'Execution activity: Handoff needs attention' }).click();
  const panel = chat.page.getByRole('dialog', { name: 'Execution activity' });
  await panel.getByRole('region', { name: 'Delegated task' }).getByText('The provider did not answer.').waitFor();
  await photograph(chat.page, host, 'chat-handoff-failed');
});

/** Has the assistant pass a request on, and gives the card that follows it. */
async function passOn(host: ChatHost, chat: ChatScreen) {
  const specialist = { id: 'network-query', name: 'Network Query', kind: 'agent' } as const;
  host.answers['agents.handoff.continue'] = () => host.run(specialist, 's2');
  await chat.send('Why does the uplink drop?');
  const outcome = host.outcomes.get('e1');
  if (outcome) host.outcomes.set('e1', { ...outcome, handoff: { target: specialist, prompt: 'Find out' } });
  host.save(ask.id, 's1', [
    { id: 'u1', role: 'user', text: 'Why does the uplink drop?', executionId: 'e1' },
    { id: 'a1', text: 'I pass this on.', kind: 'reply', executionId: 'e1', resultOwner: true },
  ]);
  host.end('completed');
  const card = chat.page.getByRole('region', { name: 'Agent handoff' });
  await card.getByText('Working…').waitFor();
  return card;
}
