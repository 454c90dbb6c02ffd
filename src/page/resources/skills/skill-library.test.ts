/*
 * Drives the skills page in a real browser against the in-memory SkillHost and checks it through
 * roles, labels and texts. Each test fills its own host, opens the page with it, acts mostly by
 * keyboard, and then looks at both the screen and the host's arrays. Handlers of the host are
 * swapped during a test to hold back an answer or to refuse a request. Much of what is checked
 * concerns focus: where it lands after work, after a dialog and after a removal.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { receipt, SkillHost } from './skill-host.fixture.js';

/** The skills among the resources, found as their users find them. */
async function open(host: SkillHost) {
  const page = await openPage({ host });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await page.getByRole('button', { name: 'Skills', exact: true }).click();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  return { page, button, row: (name: string) => page.getByRole('row', { name }), dialog: page.getByRole('dialog') };
}

/**
 * Gives the text of the focused element, which for a button is its caption.
 */
const focused = (page: Page) => page.evaluate(() => document.activeElement?.textContent);

test('the keyboard alone makes a skill, tests it, brings it up to date and removes it', async () => {
  const host = new SkillHost();
  for (let number = 0; number < 60; number++) {
    // Long names and a long list put the layout to the test. Numbers divisible by 3 stay untested,
    // so 20 of the 60 skills have no receipt and 40 need a login.
    host.add(`manual-${number}-of-everything-that-has-ever-been-installed-on-the-roof`, {
      method: 'document',
      lastTest: number % 3 ? receipt('login_required', 'Sign in first.') : null,
    });
  }
  const { page, button, row, dialog } = await open(host);
  await page.getByLabel('Skill URL or folder').focus();
  await page.keyboard.type('/skills/weather');
  await page.keyboard.press('Enter');
  await page.getByRole('region', { name: 'Skill creation progress' }).getByText('Passed (4/4)').waitFor();
  // The button was busy while the skill was made; the focus has to be back on it afterwards, or a
  // keyboard user would lose their place.
  await expect.poll(() => focused(page)).toBe('Create');
  await photograph(page, host, 'skills');

  await page.getByRole('searchbox', { name: 'Search skills' }).focus();
  await page.keyboard.type('weather');
  // Waits until the filter has taken effect, so that the next key press meets the filtered table.
  await row('manual').first().waitFor({ state: 'detached' });
  await row('weather').press('Enter');
  // Does nothing until the host is asked for a test; from then on it releases the answer. It may
  // therefore be called only once the test is under way.
  let finish = () => {};
  const { 'skills.library.test': answer } = host.answers;
  // Wraps the handler taken out just before, so the real answer still comes, but only after finish
  // has been called. This keeps the workflow in its running state long enough to be looked at.
  host.answers['skills.library.test'] = async (input) => {
    await new Promise<void>((resolve) => {
      finish = resolve;
    });
    return answer?.(input) ?? refusal('INTERNAL_ERROR', 'skills.library.test');
  };
  await dialog.getByRole('button', { name: 'Test skill' }).press('Enter');
  await dialog.getByText('In progress (2/4)').waitFor();
  await photograph(page, host, 'skill-details');
  await page.keyboard.press('Escape'); // it has to be waited for
  // The dialog must still be open here: Escape was pressed during the test, and the result is
  // looked for in that same dialog.
  finish();
  await dialog.getByText('Last test (low · Passed): It works.').waitFor();

  await dialog.getByRole('button', { name: 'Import update' }).press('Enter');
  const source = page.getByLabel('Skill URL or folder');
  // Polled, because the form moves the focus in a timer after the dialog has closed.
  await expect.poll(() => source.evaluate((field) => field === document.activeElement)).toBe(true);
  expect(await source.inputValue()).toBe('/skills/weather');
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Add skill' }).waitFor();
  // The update has to add a version to the same skill and not a second skill.
  expect(host.skills.at(-1)?.versions).toHaveLength(2);

  // Clears the search, since the row to be removed does not match weather and would not be in the
  // table.
  await page.getByRole('searchbox', { name: 'Search skills' }).fill('');
  await button(`Remove ${host.skills[1]?.versions[0]?.name}`).press('Enter');
  await button('Remove skill').press('Enter');
  await page.getByText('Removed skill "manual-1-').waitFor();
  const rowInFocus = () => page.evaluate(() => document.activeElement?.closest('tr')?.textContent);
  // After manual-1 is gone, the focus belongs in the row that followed it, not at the top of the
  // page.
  await expect.poll(rowInFocus).toContain('manual-2-');
});

test('names without a space widen nothing', async () => {
  const host = new SkillHost();
  // A run of wide letters without a break is the hardest case for a layout, as there is no place
  // to wrap.
  const label = 'W'.repeat(120);
  const id = crypto.randomUUID();
  host.credentials.push({ id, label, type: 'user_login', createdAt: '', updatedAt: '' });
  host.add('w'.repeat(100), { method: 'cli', credentialId: id });
  const { page, row, dialog, button } = await open(host);
  // Lists the class names of elements that scroll vertically but hold content wider than
  // themselves, which would give them a sideways scrollbar too. An empty list means that nothing
  // is pushed out of shape.
  const widened = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('*')]
        .filter((each) => getComputedStyle(each).overflowY === 'auto' && each.scrollWidth > each.clientWidth)
        .map((each) => each.className),
    );
  await row('wwww').press('Enter');
  await button('Test skill').click();
  await dialog.getByText('Passed (4/4)').waitFor();
  expect(await widened()).toEqual([]);
  await button('Import update').click();
  await page.getByRole('heading', { name: 'Import skill update' }).waitFor();
  expect(await widened()).toEqual([]);
  await page.getByRole('combobox', { name: 'Credential' }).press('Enter');
  await page.getByRole('option', { name: 'WWWW' }).waitFor();
  expect(await widened()).toEqual([]);
});

test('a text too long for a request is stopped by its field', async () => {
  const host = new SkillHost();
  const { page } = await open(host);
  await page.getByRole('button', { name: '4. From API' }).click();
  await page.getByLabel('OpenAPI / API file or URL').fill('shop');
  const text = page.getByLabel('Or paste specification');
  // The text alone reaches 32,768 characters; the other values of the request take it over the
  // limit.
  await text.fill('x'.repeat(32_768));
  await page.getByLabel('OpenAPI / API file or URL').press('Enter');
  await page.getByText('Save it as a file').waitFor();
  // The message alone would not prove that nothing was sent, so the calls that reached the host
  // are counted.
  expect(host.count('skills.library.import')).toBe(0);
});

test('a credential says itself what is missing, and is chosen for the next skill once it is saved', async () => {
  const host = new SkillHost();
  const { page, button, dialog } = await open(host);
  await page.getByRole('button', { name: '2. From CLI' }).click();
  await button('+ New / Manage Credential').press('Enter');
  await dialog.getByRole('button', { name: '2. Account / Password' }).click();
  await dialog.getByLabel('Credential label').fill('Shop');
  await dialog.getByLabel('Account / Username').fill('robin');
  await page.mouse.click(5, 5); // a stray click costs nothing
  const { 'skills.credentials.save': save } = host.answers;
  // Refuses the first attempt, made without a password. The message has to appear in the dialog,
  // which stays open with the label and account that were typed.
  host.answers['skills.credentials.save'] = () => refusal('INVALID_REQUEST', 'skills.credentials.save', 'No password.');
  await page.keyboard.press('Enter');
  await dialog.getByRole('alert').getByText('No password.').waitFor();
  await photograph(page, host, 'skill-credentials');
  Object.assign(host.answers, { 'skills.credentials.save': save });
  await dialog.getByLabel('Password / Secret').fill('horse');
  await page.keyboard.press('Enter');
  await dialog.waitFor({ state: 'detached' });
  const choice = page.getByRole('combobox', { name: 'Credential' });
  // Saving closes the dialog and also selects the new credential in the form, without a further
  // step by the user.
  expect(await choice.textContent()).toBe('Shop (account_password)');

  // Empties the list and refuses at once, as if the credential had disappeared between reading and
  // removing it.
  host.answers['skills.credentials.remove'] = () => {
    host.credentials = []; // by another window
    return refusal('INVALID_REQUEST', 'skills.credentials.remove', 'Credential not found.');
  };
  await button('Credential Management (1)').press('Enter');
  // The secret typed for the saved credential must not show up again when the dialog is reopened.
  expect(await dialog.getByLabel('Password / Secret').inputValue()).toBe('');
  await dialog.getByRole('button', { name: 'Remove Shop' }).press('Enter');
  await dialog.getByRole('alert').getByText('Credential not found.').waitFor();
  // Even a refused removal has to bring the list up to date, so the vanished account leaves the
  // dialog.
  await dialog.getByText('robin').waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  // The form had chosen the credential that is now gone, and has to fall back to none.
  expect(await choice.textContent()).toBe('None (no credential required)');
});
