import { z } from 'zod';

/** One piece of evidence of what an execution did. */
export const TraceEventSchema = z.strictObject({
  kind: z.enum(['request', 'response', 'tool-start', 'tool-end', 'output', 'context', 'runtime']),
  at: z.string(),
  label: z.string(),
  /** As `safeEvidence` gives it. */
  data: z.string(),
  truncated: z.boolean().default(false),
});
export type TraceEventSchema = z.output<typeof TraceEventSchema>;

/** Trace events of this label have a quota of their own, so that a broken line cannot crowd out the rest. */
export const TRANSPORT_DIAGNOSTIC = 'Model transport diagnostic';

const count = z.number().min(0);

/** The tokens of one answer, or of one request that kept the prompt cache warm. */
export const UsageSchema = z.strictObject({
  input: count,
  output: count,
  cacheRead: count,
  cacheWrite: count,
  totalTokens: count,
  estimatedUSD: count.nullable(),
});
export type UsageSchema = z.output<typeof UsageSchema>;

export const AnalysisSchema = z.strictObject({
  version: z.literal(1),
  events: z.array(TraceEventSchema),
  usage: z.array(UsageSchema),
  /** Some evidence was dropped or cut. */
  truncated: z.boolean(),
});
export type AnalysisSchema = z.output<typeof AnalysisSchema>;

export const emptyAnalysis = (): AnalysisSchema => ({ version: 1, events: [], usage: [], truncated: false });
