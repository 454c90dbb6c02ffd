import type { AnalysisState } from './evidence.js';
import { observedReads, outputsOf, skillRows, toolRows, totalUsage } from './figures.js';
import { type Say, statusWord } from './language.js';
import { priceExplanation, usd } from './price-texts.js';

export type ShownAnalysis = Readonly<AnalysisState> & { record: NonNullable<AnalysisState['record']> };

/** Everything that was read, as others need it to look for a fault. */
export const diagnosticsOf = (state: ShownAnalysis, say: Say) => ({
  analyseAuditPath: state.logPath,
  record: state.record,
  snapshot: state.snapshot ?? null,
  snapshotError: state.snapshotError ?? '',
  pricing: state.price ?? null,
  priceHistory: state.priceChecks,
  priceError: state.priceError ?? '',
  limits: say(
    'Redacted application-observed evidence. Missing/provider-private information is not reconstructed.',
    '應用程式保留的紀錄已遮蔽機密資料；無法重建缺失或供應商未提供的資訊。',
  ),
});

/** `diagnosticsOf` for people, in Markdown. */
export function analysisReport(state: ShownAnalysis, agent: { id: string; name: string }, say: Say): string {
  const { record, snapshot } = state;
  const blocks = [
    `# ${agent.name} ${say('execution analysis', '執行分析報告')}`,
    ...outcomeBlocks(state, say),
    `## ${say('Usage and current-price estimate', '用量與目前價格估算')}`,
    ...usageBlocks(state, say),
    `## ${say('Outputs', '輸出檔案')}`,
    ...outputsOf(record).map(({ path, bytes, writtenAt }) => `- ${path} (${bytes} bytes, ${writtenAt})`),
    `## ${say('Tools', '工具統計')}`,
    toolTable(record, say),
    `## ${say('Skills', '技能統計')}`,
    ...skillRows(snapshot, observedReads(record, agent.id)).map(
      ({ path, reads }) => `- ${path}: ${say(`${reads} observed reads`, `觀察到 ${reads} 次讀取`)}`,
    ),
    `## ${say('Final response (original)', '最終回應（原文）')}`,
    record.text,
    `## ${say('Complete retained diagnostics', '完整保留的診斷資料')}`,
    say(
      'Redacted application-observed evidence; missing or truncated provider evidence cannot be reconstructed.',
      '應用程式保留的紀錄已遮蔽機密資料；無法重建缺失或截斷的供應商資料。',
    ),
    `<details><summary>${say('JSON evidence (original)', 'JSON 紀錄（原文）')}</summary>`,
    `\`\`\`json\n${JSON.stringify(diagnosticsOf(state, say), null, 2)}\n\`\`\`\n</details>`,
  ];
  return blocks.join('\n\n');
}

function outcomeBlocks({ record, executionId, logPath }: ShownAnalysis, say: Say): string[] {
  const { status, startedAt, durationMs, effective } = record.outcome;
  const duration = durationMs === null ? say('In progress', '執行中') : `${durationMs / 1_000} ${say('seconds', '秒')}`;
  return [
    `${say('Execution', '執行識別碼')}: ${executionId}`,
    `${say('Analyse operation log', 'Analyse 操作紀錄')}: ${logPath || say('Unavailable', '無法取得')}`,
    `${say('Status', '狀態')}: ${statusWord(say, status)} · ${say('Started', '開始時間')}: ${startedAt}`,
    `${say('Model', '模型')}: ${effective.provider}/${effective.model}`,
    `${say('Duration', '執行時間')}: ${duration}`,
  ];
}

function usageBlocks({ record, price }: ShownAnalysis, say: Say): string[] {
  const usage = totalUsage(record);
  const estimate = price?.estimatedUSD ?? null;
  const amounts = [
    `${say('Tokens', 'Token 總量')}: ${usage?.totalTokens ?? say('unavailable', '無法取得')}`,
    `${say('input', '輸入')} ${usage?.input ?? '—'}`,
    `${say('output', '輸出')} ${usage?.output ?? '—'}`,
    `${say('cache read', '快取讀取')} ${usage?.cacheRead ?? '—'}`,
    `${say('cache write', '快取寫入')} ${usage?.cacheWrite ?? '—'}`,
  ];
  const amount = estimate === null ? say('Unavailable', '無法取得') : `USD ${usd(estimate)}`;
  const note = say(
    '(API token pricing, not subscription charges or an invoice)',
    '（依 API token 單價計算，非訂閱費用或實際帳單）',
  );
  return [
    `${amounts.join('; ')}.`,
    `${say('API-equivalent estimate', 'API 等值估算')}: ${amount} ${note}.`,
    `${say('Official source', '官方來源')}: ${price?.sourceUrl ?? '—'}; ${say('checked', '查證時間')} ${price?.checkedAt ?? '—'}.`,
    priceExplanation(price, say),
  ];
}

function toolTable(record: ShownAnalysis['record'], say: Say): string {
  const head = say(
    '| Tool | Calls | Succeeded | Failed | Total seconds |',
    '| 工具 | 呼叫次數 | 成功 | 失敗 | 總耗時（秒） |',
  );
  const rows = toolRows(record).map(({ name, calls, succeeded, failed, milliseconds }) =>
    [name.replaceAll('|', ' / '), calls, succeeded, failed, (milliseconds / 1_000).toFixed(2)].join(' | '),
  );
  return [head, '| --- | ---: | ---: | ---: | ---: |', ...rows.map((row) => `| ${row} |`)].join('\n');
}
