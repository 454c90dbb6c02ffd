import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import type { OutputWriteResultSchema } from '../../../contracts/outputs/output-result.js';
import { AgentsScreen } from '../agents-screen.fixture.js';
import { EvidenceHost, event, executionIds, fakeRecord, price, tool, usage } from './evidence-host.fixture.js';

const [newest, older] = executionIds;

const output: OutputWriteResultSchema = {
  path: 'agents/network-query/uplinks.md',
  revision: '1',
  bytes: 48,
  sha256: 'a'.repeat(64),
  archivePath: null,
  attribution: { source: 'agent', agentId: 'network-query', executionId: newest },
  writtenAt: '2026-05-14T08:00:10.000Z',
};

const steps = Array.from({ length: 60 }, (_, index) => event('tool-end', `grep ${index}`, { matches: index }));

const records = [
  fakeRecord(
    { sessionId: 's1' },
    {
      tools: [tool('grep'), tool('ruruvevev', { operation: 'output.write', operationSucceeded: false })],
      analysis: {
        version: 1,
        events: [event('request', 'Turn 1'), ...steps, event('output', output.path, output)],
        usage: [usage()],
        truncated: false,
      },
    },
  ),
  fakeRecord(
    { id: older, status: 'failed', failure: { code: 'EXECUTION_FAILED', message: 'The provider did not answer.' } },
    { truncated: true },
  ),
];

/** The analysis of an agent, opened from its row: it shows the newest execution. */
async function openAnalysis(executions = records) {
  const host = new EvidenceHost();
  host.records = executions;
  host.snapshot = { version: 1, context: { resources: { 'skills/uplinks/SKILL.md': '# Uplinks' } } };
  const page = await openPage({ host });
  const agents = await new AgentsScreen(page).open();
  await agents.choose('Network Query', 'Analyse');
  return { host, page, dialog: page.getByRole('dialog', { name: /^Network Query · / }) };
}

test('leads from a tool to its steps, and from a file to its preview', async () => {
  const { host, page, dialog } = await openAnalysis();
  await dialog.getByText('12.3 s').waitFor();
  await photograph(page, host, 'analysis');
  await dialog.getByRole('heading', { name: 'Network Query · Analyse' }).waitFor();
  await dialog.getByRole('button', { name: 'Tokens & pricing' }).click();
  await dialog.getByText('1 model responses with recorded usage. Input 900').waitFor();
  await photograph(page, host, 'analysis-usage');

  const steps = dialog.getByRole('region', { name: 'Execution timeline' }).getByRole('listitem');
  expect(await steps.count()).toBe(50);
  await dialog.getByRole('button', { name: 'Show more events' }).click();
  expect(await steps.count()).toBe(62);
  await dialog.getByRole('button', { name: 'output.write' }).click();
  expect(await steps.count()).toBe(0);
  await dialog.getByLabel('Search execution evidence').fill('GREP 5');
  expect(await steps.count()).toBe(11);
  await steps.first().getByRole('button').click();
  await steps.first().getByText('"matches": 5').waitFor();
  await photograph(page, host, 'analysis-timeline');

  await dialog.getByRole('button', { name: 'Saved file details' }).click();
  await dialog.getByRole('button', { name: 'Open saved file' }).click();
  await page.getByRole('dialog', { name: 'uplinks.md' }).waitFor();
});

test('exports what it shows, in the language that was chosen for it', async () => {
  const { host, page, dialog } = await openAnalysis();
  await dialog.getByText('12.3 s').waitFor();
  await dialog.getByRole('combobox', { name: 'Report language' }).click();
  await page.getByRole('option', { name: '繁體中文' }).click();
  const [report] = await Promise.all([
    page.waitForEvent('download'),
    dialog.getByRole('button', { name: '匯出報告' }).click(),
  ]);
  expect(report.suggestedFilename()).toBe(`execution-${newest}.zh-TW.md`);
  expect(await readFile(await report.path(), 'utf8')).toMatch(/^# Network Query 執行分析報告\n/);

  await dialog.getByRole('button', { name: '最近執行' }).click();
  await page.getByRole('button', { name: /^失敗/ }).click();
  await dialog.getByRole('alert').getByText('The provider did not answer.').waitFor();
  await photograph(page, host, 'analysis-failed');
  const [evidence] = await Promise.all([
    page.waitForEvent('download'),
    dialog.getByRole('button', { name: '匯出診斷資料' }).click(),
  ]);
  expect(evidence.suggestedFilename()).toBe(`execution-${older}.json`);
  const exported = JSON.parse(await readFile(await evidence.path(), 'utf8'));
  expect(exported).toMatchObject({ record: host.records[1], snapshot: host.snapshot, pricing: price() });
});

test('an agent that has never run has nothing to tell', async () => {
  const { page, host, dialog } = await openAnalysis([]);
  await dialog.getByText('No execution records yet.').waitFor();
  await photograph(page, host, 'analysis-empty');
  expect(await dialog.getByRole('button', { name: 'Export report' }).isDisabled()).toBe(true);
});
