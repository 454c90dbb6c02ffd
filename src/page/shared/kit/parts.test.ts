import { resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage } from '../../../../tests/kit/browser.js';

const main = resolve(import.meta.dirname, 'parts.fixture.tsx');

/** What has the focus, by its name or its first words. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const { activeElement: element } = document;
    const row = element?.closest('tbody tr')?.querySelector('div')?.textContent?.trim();
    const name = element?.ariaLabel ?? (element?.matches('tr') ? 'row' : element?.textContent);
    return [row, name].filter(Boolean).join(': ');
  });

async function press(page: Page, ...keys: string[]): Promise<string> {
  for (const key of keys) await page.keyboard.press(key);
  return focused(page);
}

test('a thousand rows are one stop of the Tab key, and the arrow keys find every one', async () => {
  const page = await openPage({ main, hash: '#rows' });
  const grid = page.getByRole('grid', { name: 'Items' });
  await grid.waitFor();
  expect(await press(page, 'Tab')).toBe('Item 0: row');
  expect(await press(page, 'ArrowDown', 'ArrowDown')).toBe('Item 2: row');
  expect(await press(page, 'ArrowRight', 'ArrowRight', 'ArrowRight')).toBe('Item 2: Delete');
  expect(await press(page, 'ArrowDown')).toBe('Item 3: Delete'); // the same deed, although this row has one less
  expect(await press(page, 'End')).toBe('Item 999: Delete');
  expect(await grid.locator('tbody tr:focus-within').isVisible()).toBe(true);
  expect(await grid.getByRole('row').count()).toBeLessThan(80);
  expect(await press(page, 'Home', 'ArrowUp')).toBe('Sort Items by Size');
  expect(await press(page, 'Enter', 'Enter', 'ArrowDown')).toContain('Item 857'); // the largest one
  expect(await press(page, 'Tab')).toBe('After');
  expect(await press(page, 'Shift+Tab', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft')).toBe('Item 857: row');
  await press(page, 'Space', 'Enter');
  expect(await page.getByLabel('Select Item 857').isChecked()).toBe(true);
  await page.getByRole('status').getByText('open Item 857').waitFor();
});

test('whoever scrolls away or loses a row goes on where the keyboard was', async () => {
  const page = await openPage({ main, hash: '#rows' });
  await page.getByText('Item 5', { exact: true }).waitFor();
  await press(page, 'Tab', ...Array(5).fill('ArrowDown'));
  await page.evaluate(() => remove('Item 5'));
  await expect.poll(() => focused(page)).toBe('Item 6: row');
  await press(page, 'ArrowRight', 'ArrowRight', 'ArrowRight', 'Enter');
  await page.getByRole('button', { name: 'Delete item' }).press('Enter');
  await expect.poll(() => focused(page)).toBe('Item 7: row');
  await page.getByRole('grid').evaluate((grid) => grid.parentElement?.scrollTo(0, 20_000));
  await page.getByText('Item 7', { exact: true }).waitFor(); // is still there, out of view
  await expect.poll(() => page.locator('tbody tr').count()).toBeGreaterThan(10);
  expect(await press(page, 'ArrowDown')).toBe('Item 8: row');
  expect(await page.locator('tr:focus').evaluate((row) => row.getBoundingClientRect().top)).toBeLessThan(800);
});

test('a form leads to the first fault, and keeps the keyboard while it is sent', async () => {
  const page = await openPage({ main, hash: '#account' });
  const host = page.getByLabel('Host');
  const port = page.getByLabel('Port');
  const about = (field: typeof host) =>
    field.evaluate((input) => document.getElementById(input.getAttribute('aria-describedby') ?? '')?.textContent);
  await port.fill('70000');
  await page.keyboard.press('Enter');
  expect(await host.evaluate((input) => input === document.activeElement)).toBe(true);
  expect([await about(host), await about(port)]).toEqual([
    'This field is required.',
    'Enter a whole number from 1 to 65,535.',
  ]);
  await host.fill('a b');
  expect(await about(host)).toBe('Without the port.');
  expect(await about(port)).toContain('65,535');
  await port.fill('5432');
  await page.keyboard.press('Enter');
  expect(await about(host)).toBe('No blanks.');
  await host.fill('localhost');
  await page.keyboard.press('Enter');
  await page.getByRole('status').getByText('Saved.').waitFor();
  expect(await focused(page)).toBe('Save');
});

test('an act is confirmed from a menu, cannot be left while it runs, and can be tried again', async () => {
  const page = await openPage({ main, hash: '#removal' });
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  const more = page.getByRole('button', { name: 'More' });
  await more.press('Enter');
  await page.getByRole('menuitem', { name: 'Edit' }).press('End');
  await page.getByRole('menuitem', { name: 'Manage' }).press('ArrowRight');
  await page.getByRole('menuitem', { name: 'Delete' }).press('Enter');
  const dialog = page.getByRole('alertdialog', { name: 'Delete schedule?' });
  await dialog.getByText('Active work will stop.').waitFor();
  await expect.poll(() => focused(page)).toBe('Cancel');
  await dialog.getByRole('button', { name: 'Delete schedule' }).press('Enter');
  await dialog.getByRole('button', { name: 'Deleting…' }).waitFor();
  await page.keyboard.press('Escape');
  await dialog.getByRole('button', { name: 'Cancel' }).click({ force: true });
  await page.evaluate(() => finish('Stop its run first.'));
  await dialog.getByRole('alert').getByText('Stop its run first.').waitFor();
  await dialog.getByRole('button', { name: 'Delete schedule' }).click();
  await page.evaluate(() => finish());
  await dialog.waitFor({ state: 'detached' });
  await expect.poll(() => focused(page)).toBe('More');
  await expect.poll(() => page.locator('[inert]').count()).toBe(0); // its picture has faded
});
