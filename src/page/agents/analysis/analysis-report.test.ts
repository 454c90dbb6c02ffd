import { expect, test } from 'vitest';
import { Analysis } from './analysis.js';
import { analysisReport, diagnosticsOf } from './analysis-report.js';
import { EvidenceHost, event, executionIds, fakeRecord, price, tool, usage } from './evidence-host.fixture.js';
import { sayIn } from './language.js';

const agent = { id: 'network-query', name: 'Network Query' };
const { state: initial } = new Analysis(new EvidenceHost().api, agent.id, executionIds[0]);
const output = { path: 'uplinks.md', bytes: 12, writtenAt: '2026-05-14T08:00:10.000Z' };

test('the report tells everything that is known', () => {
  const record = fakeRecord(
    {},
    {
      tools: [tool('a|b'), tool('read', { resource: 'skills/uplinks/SKILL.md' })],
      analysis: { version: 1, events: [event('output', output.path, output)], usage: [usage()], truncated: false },
    },
  );
  const snapshot = { context: { resources: { 'skills/uplinks/SKILL.md': '', 'skills/other/SKILL.md': '' } } };
  const state = { ...initial, record, snapshot, price: price(), logPath: 'log.json' };
  const say = sayIn('en');
  const json = JSON.stringify(diagnosticsOf(state, say), null, 2);
  expect(analysisReport(state, agent, say)).toBe(`# Network Query execution analysis

Execution: ${executionIds[0]}

Analyse operation log: log.json

Status: succeeded · Started: 2026-05-14T08:00:00.000Z

Model: openai/gpt-5

Duration: 12.345 seconds

## Usage and current-price estimate

Tokens: 1200; input 900; output 100; cache read 200; cache write 0.

API-equivalent estimate: USD 0.002345 (API token pricing, not subscription charges or an invoice).

Official source: https://openai.com/api/pricing/; checked 2026-05-14T08:00:00.000Z.

Read from the official list.

## Outputs

- uplinks.md (12 bytes, 2026-05-14T08:00:10.000Z)

## Tools

| Tool | Calls | Succeeded | Failed | Total seconds |
| --- | ---: | ---: | ---: | ---: |
| a / b | 1 | 1 | 0 | 1.50 |
| read | 1 | 1 | 0 | 1.50 |

## Skills

- skills/uplinks/SKILL.md: 1 observed reads

- skills/other/SKILL.md: 0 observed reads

## Final response (original)

acc-b2-07 has lost its uplink four more times.

## Complete retained diagnostics

Redacted application-observed evidence; missing or truncated provider evidence cannot be reconstructed.

<details><summary>JSON evidence (original)</summary>

\`\`\`json
${json}
\`\`\`
</details>`);
});

test('what is missing says so, in the language of the report', () => {
  const state = {
    ...initial,
    record: fakeRecord({ durationMs: null, status: 'running' }),
    snapshotError: 'Not saved.',
  };
  const say = sayIn('zh-TW');
  const report = analysisReport(state, agent, say);
  for (const line of [
    'Analyse 操作紀錄: 無法取得',
    '狀態: 執行中 · 開始時間: 2026-05-14T08:00:00.000Z',
    '執行時間: 執行中',
    'Token 總量: 無法取得; 輸入 —; 輸出 —; 快取讀取 —; 快取寫入 —.',
    'API 等值估算: 無法取得 （依 API token 單價計算，非訂閱費用或實際帳單）.',
    '官方來源: —; 查證時間 —.',
  ]) {
    expect(report).toContain(`\n\n${line}\n\n`);
  }
  expect(report).toContain('## 輸出檔案\n\n## 工具統計');
  expect(diagnosticsOf(state, say)).toMatchObject({
    ...{ analyseAuditPath: '', snapshot: null, snapshotError: 'Not saved.', pricing: null, priceError: '' },
  });
});
