/*
 * Drives result cards in a whole chat page: reading and refining, saving a preview, and opening a
 * document. Every test starts from the same conversation, whose agent left a preview, a note and
 * an Office file, and then changes single answers of the host to provoke a failure or a success.
 * Counts of the host's requests show what the page did not ask for, or not twice.
 */
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../tests/kit/browser.js';
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { ChatHost } from '../chat/chat-host.fixture.js';
import { ChatScreen } from '../chat/chat-screen.fixture.js';
import { refusal } from '../shared/bridge.fixture.js';
import { ask } from '../shared/chat-target.js';

/**
 * The sha256 equals the one that output.read answers with below; with another, the card would
 * report a newer version instead of the text.
 */
const receipt = (path: string): OutputWriteResultSchema => ({
  path,
  revision: 'r1',
  bytes: 2_048,
  sha256: 'a'.repeat(64),
  archivePath: null,
  attribution: { source: 'agent', agentId: ask.id, executionId: 'e1' },
  writtenAt: '2026-05-14T08:30:00.000Z',
});
const long = Array.from({ length: 90 }, (_, line) => `Line ${line}.`).join('\n\n');

/** A conversation in which an agent has written a note and a page, and shown something without saving it. */
async function open(host = new ChatHost()) {
  // Shared by the reply and its results: e1 is also the key under which the host holds them.
  const said = { kind: 'reply', executionId: 'e1', executionStatus: 'succeeded', resultOwner: true } as const;
  host.save(ask.id, 's1', [
    { id: 'u', role: 'user', text: 'Roses?' },
    { id: 'a', text: long, ...said },
    { id: 'u2', role: 'user', text: long },
  ]);
  host.results.set('e1', [
    { kind: 'preview', preview: { id: 'p1', kind: 'text', title: 'Thorns', content: '# Thorns\n\nMind them.' } },
    { kind: 'output', output: receipt('notes/roses.md') },
    { kind: 'output', output: receipt('plan.docx') },
  ]);
  host.answers['output.read'] = ({ path }) => ({
    ...{ path, text: `# Roses\n\n${long}`, sha256: 'a'.repeat(64), totalBytes: 1 },
    ...{ nextCursor: null, complete: true, attribution: null, revision: null },
  });
  const chat = new ChatScreen(await openPage({ host }));
  const card = (title: string) => chat.log.getByRole('region', { name: title, exact: true });
  // The title comes from the heading in the file, so this card has its name only after the text
  // has been read.
  await card('Roses').waitFor();
  return { host, chat, page: chat.page, card };
}

test('a card fills the window, and leaves the conversation where it was', async () => {
  const { host, chat, page, card } = await open();
  await card('Roses').scrollIntoViewIfNeeded();
  await photograph(page, host, 'result-cards');
  // The scroll position of the conversation, taken before expanding and compared after closing.
  const place = () => chat.log.evaluate((log) => log.scrollTop);
  const before = await place();
  await card('Roses').getByRole('button', { name: 'Expand view' }).click();
  const viewer = page.getByRole('dialog', { name: 'Roses' });
  // Scrolls the viewer to its very end, which must not move the conversation behind it.
  await viewer.getByText('Line 89.').scrollIntoViewIfNeeded();
  await viewer.getByRole('button', { name: 'Saved file details' }).click();
  await viewer.getByText('2,048 bytes · May 14, 2026').waitFor();
  await photograph(page, host, 'result-expanded');
  await page.keyboard.press('Escape');
  // Polled, because the position may be restored a moment after the key press.
  await expect.poll(place).toBe(before);
  // The focus is back on the button that opened the viewer.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Expand view');

  await card('Roses').getByRole('button', { name: 'Refine result' }).click();
  await page.keyboard.type(' Shorter. ');
  await page.getByRole('button', { name: 'Add to message' }).click();
  const draft = await chat.input.inputValue();
  // The spaces typed around "Shorter." are gone, and the request names the file by its path, not
  // its text.
  expect(draft).toMatch(/^Please help me refine the saved result "notes\/roses\.md"\..* My changes: Shorter\.$/);
});

test('a preview is saved once, however often the button is pressed, and stays saved', async () => {
  const { host, card } = await open();
  host.answers['sessions.saveResult'] = () =>
    refusal('OUTPUT_WRITE_FAILED', 'sessions.saveResult', 'The disk is full.');
  const save = card('Thorns').getByRole('button', { name: 'Save to Output' });
  await save.click();
  await card('Thorns').getByRole('alert').getByText('The disk is full.').waitFor();
  host.answers['sessions.saveResult'] = () => receipt('saved-previews/Thorns.md');
  // The second click of the pair must not send another request.
  await save.dblclick();
  await card('Thorns').getByText('Saved to Output').waitFor();
  // One refused attempt and one that succeeded; the double click counts once.
  expect(host.count('sessions.saveResult')).toBe(2);

  const { pieces } = host.session(ask.id);
  // Switches to an empty conversation, where the card goes, and back to the first, where it
  // returns.
  for (const [session, said] of [
    ['s2', []],
    ['s1', pieces], // as it was read before
  ] as const) {
    host.save(ask.id, session, [...said]);
    host.announce(ask.id);
    await card('Thorns').waitFor({ state: said.length ? 'visible' : 'detached' });
  }
  // The receipt outlived the card, so the preview is not offered for saving again.
  expect(await card('Thorns').getByText('Saved to Output').count()).toBe(1);
});

test('what the page cannot show opens in its program, or is offered as a copy', async () => {
  const { host, card, page } = await open();
  const plan = card('plan.docx');
  host.answers['output.stat'] = ({ path }) => ({ path, bytes: 1, sha256: 'a'.repeat(64) });
  // The host opens the document itself in place of this page.
  await page.evaluate(() => {
    // Puts the address into the title, where the test can read it, and opens nothing.
    window.open = (address) => {
      document.title = String(address);
      return null;
    };
  });
  await plan.getByRole('button', { name: 'Open' }).click();
  await expect.poll(() => page.title(), { timeout: 20_000 }).toMatch(/#outputPreview=plan\.docx&uiLanguage=en$/);
  // The file is gone by now, so the same button has to show the host's reason on the card.
  host.answers['output.stat'] = () => refusal('OUTPUT_NOT_FOUND', 'output.stat', 'Output file does not exist.');
  await plan.getByRole('button', { name: 'Open' }).click();
  await plan.getByRole('alert').getByText('Output file does not exist.').waitFor();

  // Nothing has been read of the document, so there is no text to refine.
  expect(await plan.getByRole('button', { name: 'Refine result' }).isDisabled()).toBe(true);
  await plan.getByRole('button', { name: 'Save as' }).click();
  await expect.poll(() => host.count('output.saveAs')).toBe(1);
  // Only the note was read: the preview brings its content along, and a .docx is of the kind
  // "other".
  expect(host.requests.filter(({ operation }) => operation === 'output.read')).toHaveLength(1);
});
