import type { ExecutionPageSchema } from '../../../contracts/executions/execution-history.js';
import type { ExecutionRecordSchema } from '../../../contracts/executions/execution-record.js';
import type { PricingResultSchema } from '../../../contracts/executions/pricing.js';
import type { Kind } from './language.js';
import type { Progress } from './read-evidence.js';

/** What the agent was told at its start, as far as the page looks into it. */
export interface Snapshot {
  context?: { resources?: Readonly<Record<string, string>> };
}

/** What is known of one execution. An error without words is empty; undefined is none. */
export interface Evidence {
  record: ExecutionRecordSchema | undefined;
  snapshot: Snapshot | undefined;
  snapshotError: string | undefined;
  price: PricingResultSchema | undefined;
  priceError: string | undefined;
  /** Every check of the price so far. */
  priceChecks: readonly unknown[];
}

/** Which steps of the timeline are shown. */
export interface TimelineFilter {
  query: string;
  kind: Kind | 'all';
  shown: number;
}

export interface AnalysisState extends Evidence {
  /** The newest first; undefined until they have been listed. */
  executions: ExecutionPageSchema['executions'] | undefined;
  /** Folders without a readable record. */
  incomplete: number;
  /** The execution that is shown, empty without one. */
  executionId: string;
  loading: boolean;
  progress: Progress;
  error: string | undefined;
  /** Where the host notes this reading, below the agent's folder. */
  logPath: string;
  timeline: TimelineFilter;
}

/** What one reading finds out. Nobody hears it any longer once the reading has ended. */
export type Tell = (news: Partial<AnalysisState>) => void;
