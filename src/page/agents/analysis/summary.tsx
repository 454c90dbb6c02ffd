/*
 * Sums up an execution in four tiles, a line about model and session, and the notices that apply.
 * Nearly everything is derived from the record at each drawing; just the estimate comes from the
 * separate price, which may be missing. The notices are independent of each other, so a failed and
 * truncated execution shows both.
 */
import type { PricingResultSchema } from '../../../contracts/executions/pricing.js';
import { Notice } from '../../shared/kit/notice.js';
import type { AnalysisState } from './evidence.js';
import { eventsOf, totalUsage } from './figures.js';
import { type Say, statusWord, useDate, useSay } from './language.js';
import { usd } from './price-texts.js';

/**
 * Compared with the label of a context event character by character. It is therefore no text to
 * translate or reword here alone: the notice on lost history would no longer appear.
 */
const LOST_HISTORY = 'History restoration failed; started a new session';

/**
 * The price may be undefined, the record may not.
 */
type Props = Pick<AnalysisState, 'price'> & { record: NonNullable<AnalysisState['record']> };

/** How the execution went, before all details. */
export function Summary({ record, price }: Props) {
  const say = useSay();
  const date = useDate();
  const { analysis, truncated, toolsTruncated } = record;
  const { status, durationMs, effective, startedAt, sessionId, failure } = record.outcome;
  // Kind and label must both match, so the same words in an event of another kind do not count.
  const hasLostHistory = eventsOf(record).some(({ kind, label }) => kind === 'context' && label === LOST_HISTORY);
  // Undefined without a total, which the tile shows as not recorded. A total of 0 is still shown
  // as 0.
  const tokens = totalUsage(record)?.totalTokens;
  // Pairs of name and value, in the order of drawing. The name is also the key, so no two may be
  // alike. A duration of null means that the execution still runs; 12,345 ms becomes 12.3 s.
  const tiles = [
    [say('Status', '狀態'), statusWord(say, status)],
    [
      say('Duration', '執行時間'),
      durationMs === null ? say('In progress', '執行中') : `${(durationMs / 1_000).toFixed(1)} s`,
    ],
    [say('Tokens', 'Token 用量'), tokens?.toLocaleString() ?? say('Not recorded', '未記錄')],
    [say('API-equivalent estimate', 'API 等值估算'), estimateText(price, say)],
  ] as const;
  return (
    <>
      <dl className="grid grid-cols-4 gap-3 max-[720px]:grid-cols-2">
        {tiles.map(([name, value]) => (
          <div key={name} className="grid content-start gap-1 rounded-lg border border-line p-3">
            <dt className="text-xs text-ink-3">{name}</dt>
            <dd className="text-xl font-semibold text-balance wrap-anywhere tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <p className="wrap-anywhere text-ink-2 tabular-nums">
        {[effective.provider, effective.model, effective.tier, date(startedAt)].join(' · ')}
        {sessionId && <span className="block text-xs text-ink-3">Session · {sessionId}</span>}
      </p>
      {hasLostHistory && (
        <Notice tone="warn">
          {say(
            'History restoration failed. This execution used a new session and excluded prior conversation context; see the context event below for the cause and session identities.',
            '歷史恢復失敗。本次執行已使用新 session，未沿用舊對話上下文；失敗原因及原／新 session 請查看下方 context 事件。',
          )}
        </Notice>
      )}
      {failure && (
        <Notice tone="bad">
          {failure.code}: {failure.message}
        </Notice>
      )}
      {!analysis && (
        <Notice tone="info">
          {say(
            'This historical execution predates detailed analysis. Only retained tool and configuration evidence is available.',
            '此歷史紀錄建立於詳細分析功能啟用之前，僅保留當時的工具與設定資料。',
          )}
        </Notice>
      )}
      {(analysis?.truncated || toolsTruncated || truncated) && (
        <Notice tone="info">
          {say(
            'Some evidence was truncated. Totals describe recorded evidence and may be incomplete.',
            '部分紀錄已截斷，統計僅涵蓋已記錄資料，可能不完整。',
          )}
        </Notice>
      )}
    </>
  );
}

function estimateText(price: PricingResultSchema | undefined, say: Say): string {
  // Asks for a number and not for a true value, so an estimate of 0 reads US$ 0.000000. It comes
  // before the status, so a known estimate stays in view during a new check.
  if (typeof price?.estimatedUSD === 'number') return `US$ ${usd(price.estimatedUSD)}`;
  // No price at all ends up as unavailable, like a finished check without an estimate.
  return price?.status === 'checking'
    ? say('Checking official price…', '正在查證官方價格…')
    : say('Unavailable', '無法取得');
}
