import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import type { ExecutionInspectSchema } from '../../contracts/executions/inspection.js';
import { Refusal } from '../../contracts/operation.js';
import { type AgentFolder, EXECUTIONS } from '../../formats/execution-files.js';
import { readSnapshot, snapshotText } from '../../formats/execution-snapshot.js';
import { managedPath } from '../../kernel/managed-path.js';
import { textFile } from '../../kernel/text-file.js';
import { MAX_PRICING_HISTORY_BYTES } from '../pricing/saved-prices.js';

/** Puts a section together. The task has the agent's files to itself. */
export async function sectionContent(
  agent: AgentFolder,
  record: ExecutionRecordSchema,
  { section, eventIndex = 0 }: ExecutionInspectSchema,
): Promise<string> {
  const { id } = record.outcome;
  const stored = async (name: string, maxBytes: number) =>
    textFile(await managedPath(agent.directory, `${EXECUTIONS}/${id}/${name}`), maxBytes);
  switch (section) {
    case 'record':
      return JSON.stringify(record);
    case 'snapshot':
      return (
        (await snapshotText(agent.directory, id)) ??
        missing('Execution snapshot was not committed before interruption.')
      );
    case 'pricing':
      return (await stored('pricing-history.json', MAX_PRICING_HISTORY_BYTES)) ?? '[]';
    case 'diagnostics':
      return JSON.stringify(diagnosticsOf(record));
    case 'trace': {
      const event = record.analysis?.events[eventIndex];
      return event ? JSON.stringify(event) : missing('Execution trace event not found in retained evidence.');
    }
    case 'conversation':
      return JSON.stringify(conversationOf(record, await readSnapshot(agent.directory, id)));
    default:
      return section satisfies never;
  }
}

function missing(detail: string): never {
  throw new Refusal('AGENT_NOT_FOUND', detail);
}

/** What happened, with an index of the traces in place of their data. */
const diagnosticsOf = ({ outcome, tools, toolsTruncated, snapshotReady, analysis }: ExecutionRecordSchema) => ({
  outcome,
  tools,
  toolsTruncated,
  snapshotReady,
  analysisAvailable: analysis !== undefined,
  analysisTruncated: analysis?.truncated ?? null,
  traces: (analysis?.events ?? []).map(({ kind, at, label, data, truncated }, eventIndex) => ({
    eventIndex,
    kind,
    at,
    label,
    bytes: Buffer.byteLength(data),
    truncated,
  })),
});

/** The user's words and the answer, as a person would read them. */
const conversationOf = (
  { outcome, text, truncated }: ExecutionRecordSchema,
  snapshot: { readonly prompt?: unknown } | undefined,
) => ({
  executionId: outcome.id,
  sessionId: outcome.sessionId ?? null,
  status: outcome.status,
  startedAt: outcome.startedAt,
  prompt: typeof snapshot?.prompt === 'string' ? snapshot.prompt : null,
  text,
  incomplete: truncated || !snapshot,
});
