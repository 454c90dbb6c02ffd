import { join } from 'node:path';
import type { SyslogCollectionSchema } from '../../../contracts/network/syslog-collection.js';
import type {
  SyslogHistoryQuerySchema,
  SyslogHistoryReadSchema,
  WindowQuery,
} from '../../../contracts/network/syslog-history.js';
import { keepDatabase } from '../../../kernel/database/kept-database.js';
import { threadWork } from '../../../kernel/threads/thread-work.js';
import { observationWindows } from '../observations/observation-windows.js';
import { catalogState, putCatalogState } from './catalogue-row.js';
import { queryHistory, readHistory } from './history.js';
import {
  type DecisionKey,
  needlessEvidence,
  newerJudgments,
  priorDecision,
  receiptOf,
  recordCollectionReuse,
  type SaveRecord,
  saveReview,
} from './receipts.js';
import { savedBatches } from './saved-batches.js';
import { steps } from './schema.js';

const open = keepDatabase(steps);
const reviewsOf = (workspace: string) => open(join(workspace, '.ruravo-syslog', 'reviews.sqlite'));

/** What is kept of log reviews in a workspace, whose real path comes first. */
export const work = threadWork({
  catalogState: async (workspace: string) => catalogState(await reviewsOf(workspace)),
  putCatalogState: async (workspace: string, previous: string | undefined, next: string) =>
    putCatalogState(await reviewsOf(workspace), previous, next),
  receipt: async (workspace: string, saveKey: string) => receiptOf(await reviewsOf(workspace), saveKey),
  newerJudgments: async (workspace: string, runId: string, known: number | undefined) =>
    newerJudgments(await reviewsOf(workspace), runId, known),
  save: async (workspace: string, record: SaveRecord) => saveReview(await reviewsOf(workspace), record),
  needlessEvidence: async (workspace: string, saveKey: string) => needlessEvidence(await reviewsOf(workspace), saveKey),
  async priorDecisions(workspace: string, keys: readonly DecisionKey[]) {
    const database = await reviewsOf(workspace);
    return keys.map((key) => priorDecision(database, key));
  },
  recordCollectionReuse: async (workspace: string, collection: SyslogCollectionSchema, libraryVersion: string) =>
    recordCollectionReuse(await reviewsOf(workspace), collection, libraryVersion),
  query: async (workspace: string, input: SyslogHistoryQuerySchema) => queryHistory(await reviewsOf(workspace), input),
  read: async (workspace: string, input: SyslogHistoryReadSchema) => readHistory(await reviewsOf(workspace), input),
  summary: async (workspace: string, input: WindowQuery) =>
    observationWindows(savedBatches(await reviewsOf(workspace), input.since, input.until), input),
});
