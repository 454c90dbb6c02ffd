import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import type { Receipt } from './plugin-desk.js';

test('a package is removed after a question that names its agents and outlives a refusal', async () => {
  const host = new FakeHost();
  const rows = (['installing', 'installed', 'failed', 'interrupted', 'removed'] as const).map(
    (status): Receipt => ({
      ...{ id: crypto.randomUUID(), source: `npm:${status}-tools`, status, enabled: false },
      ...{ message: 'As the host tells it.', createdAt: '', updatedAt: '' },
    }),
  );
  Object.assign(host.answers, {
    'pi.plugins.list': () => ({ items: rows, nextOffset: null }),
    'global.resources.catalog': () => ({
      ...{ tools: [], skills: [], connections: [], nextOffset: null },
      plugins: rows.map((row) => ({ ...row, usedBy: ['Night watch', 'Roof crew'] })),
    }),
    'pi.plugins.remove': () => refusal('INVALID_REQUEST', 'pi.plugins.remove', 'Wait for installation to finish.'),
  } satisfies FakeHost['answers']);
  const page = await openPage({ host });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await page.getByRole('button', { name: 'Tools', exact: true }).click();
  const list = page.getByRole('list', { name: 'Pi plugins' });
  const deeds = async (row: number) => list.getByRole('listitem').nth(row).getByRole('button').allTextContents();
  await list.waitFor();
  expect(await Promise.all([0, 1, 2, 3, 4].map(deeds))).toEqual([
    ['Cancel activation'],
    ['Remove'],
    ['Retry installation', 'Remove'],
    ['Retry installation', 'Remove'],
    [],
  ]);
  await photograph(page, host, 'plugins');

  await list.getByRole('button', { name: 'Remove npm:installed-tools' }).press('Enter');
  const question = page.getByRole('alertdialog');
  await question.getByText('Affected Agents: Night watch, Roof crew').waitFor();
  await question.getByRole('button', { name: 'Confirm' }).press('Enter');
  await question.getByRole('alert').getByText('Wait for installation').waitFor();
  host.answers['pi.plugins.remove'] = ({ id }) => {
    const row = rows.find((each) => each.id === id);
    if (!row) return refusal('INVALID_REQUEST', 'pi.plugins.remove');
    return Object.assign(row, { status: 'removed' });
  };
  await question.getByRole('button', { name: 'Confirm' }).press('Enter');
  await question.waitFor({ state: 'detached' });
  expect(await deeds(1)).toEqual([]);
  const holdsFocus = (element: Element) => element.parentElement === document.activeElement;
  await expect.poll(() => list.evaluate(holdsFocus)).toBe(true);
});
