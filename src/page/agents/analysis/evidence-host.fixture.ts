import { createHash } from 'node:crypto';
import type { TraceEventSchema, UsageSchema } from '../../../contracts/executions/analysis.js';
import type { ExecutionRecordSchema } from '../../../contracts/executions/execution-record.js';
import type { ExecutionAuditSchema } from '../../../contracts/executions/inspection.js';
import type { PricingResultSchema } from '../../../contracts/executions/pricing.js';
import type { ToolEvidenceSchema } from '../../../contracts/executions/tool-evidence.js';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';

type Outcome = ExecutionRecordSchema['outcome'];

const at = '2026-05-14T08:00:00.000Z';

export const executionIds = [1, 2, 3].map((n) => `00000000-0000-4000-8000-00000000000${n}`) as [string, string, string];

/** A whole record from what a test cares about. */
export const fakeRecord = (outcome: Partial<Outcome> = {}, rest: Partial<ExecutionRecordSchema> = {}) =>
  ({
    version: 1,
    outcome: {
      id: executionIds[0],
      target: { id: 'network-query', name: 'Network Query', kind: 'agent' },
      status: 'succeeded',
      effective: { tier: 'high', provider: 'openai', model: 'gpt-5', thinkingLevel: 'off' },
      startedAt: at,
      endedAt: '2026-05-14T08:00:12.345Z',
      durationMs: 12_345,
      progress: '',
      outputPreview: '',
      outputBytes: 0,
      outputComplete: true,
      failure: null,
      ...outcome,
    },
    text: 'acc-b2-07 has lost its uplink four more times.',
    truncated: false,
    tools: [],
    toolsTruncated: false,
    snapshotReady: true,
    ...rest,
  }) satisfies ExecutionRecordSchema;

export const event = (kind: TraceEventSchema['kind'], label: string, data: unknown = {}): TraceEventSchema => ({
  ...{ kind, label, at, truncated: false },
  data: typeof data === 'string' ? data : JSON.stringify(data),
});

export const tool = (name: string, rest: Partial<ToolEvidenceSchema> = {}): ToolEvidenceSchema => ({
  ...{ callId: name, name, status: 'succeeded', startedAt: at, endedAt: '2026-05-14T08:00:01.500Z' },
  ...rest,
});

export const usage = (rest: Partial<UsageSchema> = {}): UsageSchema => ({
  ...{ input: 900, output: 100, cacheRead: 200, cacheWrite: 0, totalTokens: 1_200, estimatedUSD: 0.01 },
  ...rest,
});

export const price = (rest: Partial<PricingResultSchema> = {}): PricingResultSchema => ({
  ...{ status: 'verified', checkedAt: at, sourceUrl: 'https://openai.com/api/pricing/', sourceHash: null },
  ...{ model: 'gpt-5', rates: { input: 1.25, output: 10, cacheRead: 0.125, cacheWrite: null } },
  ...{ quote: 'Input $1.25 / 1M tokens', explanation: 'Read from the official list.', estimatedUSD: 0.002345 },
  ...{ verificationUsage: usage(), verifierModel: 'openai/gpt-5' },
  ...rest,
});

/** Retains the evidence of some executions of one agent, and remembers the notes of those who read it. */
export class EvidenceHost extends FakeHost {
  /** The newest first. */
  records: ExecutionRecordSchema[] = [];
  snapshot: unknown = { version: 1, context: { resources: {} } };
  priceChecks: unknown[] = [];
  readonly audits: ExecutionAuditSchema[] = [];
  pageChars = 20_000;

  constructor() {
    super();
    Object.assign(this.answers, {
      'execution.list': ({ offset = 0 }) => {
        const rows = this.records.map(({ outcome: { id, status, startedAt, endedAt, sessionId = null } }) => {
          return { id, agentId: 'network-query', status, startedAt, endedAt, sessionId };
        });
        const next = offset + 5 < rows.length ? offset + 5 : null;
        return { executions: rows.slice(offset, offset + 5), nextOffset: next, complete: next === null, incomplete: 0 };
      },
      'execution.inspect': ({ executionId, section = 'record', offset = 0, expectedHash }) => {
        const text = this.#section(executionId, section);
        if (text === undefined) return refusal('AGENT_NOT_FOUND', 'execution.inspect');
        const sha256 = createHash('sha256').update(text).digest('hex');
        if (expectedHash && expectedHash !== sha256) return refusal('AGENT_CONFLICT', 'execution.inspect');
        const next = offset + this.pageChars < text.length ? offset + this.pageChars : null;
        const content = text.slice(offset, offset + this.pageChars);
        const end = { nextOffset: next, complete: next === null, totalBytes: Buffer.byteLength(text) };
        return { executionId, section, sha256, content, ...end };
      },
      'execution.audit': (input) => {
        this.audits.push(input);
        return { auditId: input.auditId, path: `.ruravo/analysis-events/${input.auditId}.json` };
      },
      'execution.pricing': () => price(),
    } satisfies FakeHost['answers']);
  }

  /** What readers have noted, without repeating who they were. */
  get phases(): string[] {
    return this.audits.map(({ phase, detail }) => (detail ? `${phase}: ${detail}` : phase));
  }

  #section(executionId: string, section: string): string | undefined {
    const record = this.records.find(({ outcome }) => outcome.id === executionId);
    const sections: Record<string, unknown> = { record, snapshot: this.snapshot, pricing: this.priceChecks };
    return record && JSON.stringify(sections[section]);
  }
}
