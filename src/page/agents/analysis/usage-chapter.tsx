/*
 * Brings together two sources: token counts from the record, and the price with its checks from
 * the store of the analysis. The counts are there as soon as the record is, while the price may be
 * missing, being checked or known, so its parts appear one by one as their fields exist. The
 * button asks the analysis for a new check, and what comes of it is drawn from the store. The SDK
 * estimate belongs to the record and is independent of the looked-up price.
 */
import type { PricingResultSchema } from '../../../contracts/executions/pricing.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Notice } from '../../shared/kit/notice.js';
import { TextView } from '../../shared/kit/text-view.js';
import { ExternalLink } from '../../shared/markdown/external-link.js';
import { useStore } from '../../shared/store.js';
import { useAct } from '../../shared/use-act.js';
import { type Analysis, hasEnded } from './analysis.js';
import { Chapter } from './chapter.js';
import type { AnalysisState } from './evidence.js';
import { eventsOf, pretty, totalUsage } from './figures.js';
import { JsonBlock } from './json-block.js';
import { type Say, useDate, useSay } from './language.js';
import { priceExplanation, usd } from './price-texts.js';

interface Props {
  analysis: Analysis;
  record: NonNullable<AnalysisState['record']>;
}

/** What the execution has used, and what that would cost by the official list. */
export function UsageChapter({ analysis, record }: Props) {
  const say = useSay();
  const price = useStore(analysis, (state) => state.price);
  // Undefined means no error. An error without a message still counts as one and gets a general
  // text, which is why the notice compares with undefined.
  const priceError = useStore(analysis, (state) => state.priceError);
  const checks = useStore(analysis, (state) => state.priceChecks);
  // A check needs an ended execution and no other check under way. A missing price does not stand
  // in the way, so the first check can be started here too.
  const canVerify = useStore(analysis, hasEnded) && price?.status !== 'checking';
  // Covers the time of the action itself. The button looks busy during it and also whenever
  // canVerify is false, so it has no separate disabled look.
  const { busy, act } = useAct();
  // Used for the title, where the number of checks follows, and for the label of the list.
  const savedChecks = say('Saved price checks', '歷次查價紀錄');
  return (
    <Chapter title={say('Tokens & pricing', 'Token 用量與計價')}>
      <Tokens record={record} />
      <p className="text-pretty">
        {say(
          'Estimated from recorded tokens and current API rates. This is not a subscription charge or an actual bill. An exact published model price is required.',
          '依已記錄的 token 用量與目前 API 單價估算，非訂閱費用或實際帳單。須有對應模型的公開單價才能計算。',
        )}
      </p>
      <p className="text-pretty wrap-anywhere">{priceExplanation(price, say)}</p>
      {priceError !== undefined && (
        <Notice tone="bad">{priceError || say('Could not verify price.', '無法查證價格。')}</Notice>
      )}
      {price && <PriceSource price={price} />}
      {price?.rates && (
        <TextView label={say('USD per million tokens', '每百萬 Token 單價（美元）')}>
          {ratesText(price.rates, say)}
        </TextView>
      )}
      <Disclosure title={`${savedChecks} · ${checks.length}`}>
        <JsonBlock label={savedChecks} value={checks} />
      </Disclosure>
      {price?.verificationUsage && (
        <p className="text-xs text-ink-3">
          {say('Price check:', '查價用量：')} {price.verificationUsage.totalTokens} tokens · {price.verifierModel} ·{' '}
          {say('separate from this execution.', '獨立於本次執行用量。')}
        </p>
      )}
      <Button
        look="line"
        busy={!canVerify || busy}
        onClick={() => act('verifying', () => analysis.verifyPrice())}
        className="justify-self-start"
      >
        {say('Verify latest official price', '查證最新官方價格')}
      </Button>
    </Chapter>
  );
}

function Tokens({ record }: Pick<Props, 'record'>) {
  const say = useSay();
  // Can be undefined, and every count taken from it then reads unknown.
  const total = totalUsage(record);
  // Counts entries of usage, one for each response that reported it. A record without analysis
  // gives 0.
  const responses = record.analysis?.usage.length ?? 0;
  // Taken from the events and not from usage, so the two numbers can differ. With 5 requests and 4
  // entries of usage, the note below says that the cost covers recorded usage only.
  const requests = eventsOf(record).filter(({ kind }) => kind === 'request').length;
  // Just a missing number is unknown; 0 is a real count and is shown as 0.
  const count = (tokens: number | undefined) => tokens?.toLocaleString() ?? say('unknown', '未知');
  // Brings a missing total and a missing estimate down to the same null. The test below is for
  // null, so an estimate of 0 is still written as an amount.
  const estimate = total?.estimatedUSD ?? null;
  return (
    <>
      <p className="text-pretty tabular-nums">
        {responses} {say('model responses with recorded usage. Input', '筆模型回應有用量紀錄。輸入')}{' '}
        {count(total?.input)} · {say('Output', '輸出')} {count(total?.output)} · {say('Cache read', '快取讀取')}{' '}
        {count(total?.cacheRead)} · {say('Cache write', '快取寫入')} {count(total?.cacheWrite)}.
      </p>
      {requests > responses && (
        <p className="text-pretty">
          {say(
            'Some observed requests have no recorded usage. Any cost shown covers recorded usage only.',
            '部分請求未回報用量；顯示的費用僅涵蓋已記錄用量。',
          )}
        </p>
      )}
      <p className="text-pretty">
        {say(
          'Reasoning tokens are not counted twice. Separate reasoning usage and billed amount are unavailable unless present in provider evidence. SDK estimate:',
          '推理 Token 不重複計算；若供應商未提供，則無法取得獨立推理用量或實際帳款。SDK 估算：',
        )}{' '}
        {estimate === null ? say('unavailable', '無法取得') : `US$ ${usd(estimate)}`}.
      </p>
    </>
  );
}

function PriceSource({ price }: { price: PricingResultSchema }) {
  const say = useSay();
  const date = useDate();
  // Three of these decide on a paragraph each: createdAt, sourceUrl and quote. The other two add
  // to one: cacheHit is mentioned only along with createdAt, and checkedAt only along with
  // sourceUrl, where a missing one reads as pending.
  const { createdAt, cacheHit, sourceUrl, checkedAt, quote } = price;
  return (
    <>
      {createdAt && (
        <p className="text-pretty tabular-nums">
          {say('Price data created', '價格資料建立時間')}: {date(createdAt)} ·{' '}
          {say('Valid for 7 days; refreshed on next use after expiry.', '有效期七天；到期後於下次使用時更新。')}
          {cacheHit && ` · ${say('Using cached official rates', '使用已快取的官方單價')}`}
        </p>
      )}
      {sourceUrl && (
        <p className="wrap-anywhere tabular-nums [&>a]:text-accent-ink [&>a]:underline">
          {say('Source:', '來源：')} <ExternalLink href={sourceUrl}>{sourceUrl}</ExternalLink> ·{' '}
          {say('Checked', '查證時間')} {checkedAt ? date(checkedAt) : say('pending', '等待中')}
        </p>
      )}
      {quote && (
        <blockquote className="border-l-2 border-line-mid pl-3 text-pretty wrap-anywhere text-ink-2">
          {quote}
        </blockquote>
      )}
    </>
  );
}

function ratesText(rates: NonNullable<PricingResultSchema['rates']>, say: Say): string {
  const { input, output, cacheRead, cacheWrite } = rates;
  // The English text prints the rates as they came. The Chinese one needs names of its own, so a
  // further rate has to be added here to appear in it.
  const inChinese = { 輸入: input, 輸出: output, 快取讀取: cacheRead, 快取寫入: cacheWrite };
  // Gives the unit, the rates and the formula, in this order, as plain text; nothing is calculated
  // here. By the formula, 1,000 input tokens at a rate of 3 and 500 output tokens at 15 make
  // (3,000 + 7,500) / 1,000,000 = 0.0105, which usd writes as 0.010500.
  return [
    say('USD per million tokens', '每百萬 Token 單價（美元）'),
    say(pretty(rates), pretty(inChinese)),
    say(
      'Estimate = (input × input rate + output × output rate + cache reads × read rate + cache writes × write rate) / 1,000,000',
      '估計費用 =（輸入量 × 輸入單價 + 輸出量 × 輸出單價 + 快取讀取量 × 讀取單價 + 快取寫入量 × 寫入單價）÷ 1,000,000',
    ),
  ].join('\n');
}
