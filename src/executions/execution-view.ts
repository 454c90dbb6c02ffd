import type { ExecutionOutcomeSchema } from '../contracts/executions/execution-outcome.js';
import type { ExecutionRecordSchema } from '../contracts/executions/execution-record.js';
import { hideSecrets } from '../kernel/redaction.js';
import { cutText } from '../kernel/text.js';
import type { Execution } from './execution.js';

const MAX_PREVIEW_BYTES = 2_000;

/** What changes when an execution ends. */
export type ExecutionState = Pick<Execution, 'status' | 'failure' | 'endedMs' | 'durationMs' | 'progress'>;

const isoTime = (milliseconds: number): string => new Date(milliseconds).toISOString();

/** What everybody may know of an execution, as it stands or as `state` would have it. */
export function outcomeOf(
  execution: Execution,
  state: ExecutionState = execution,
  text = execution.text,
): ExecutionOutcomeSchema {
  const { agentContext: context, startedMs } = execution;
  const { status, failure, endedMs, durationMs, progress } = state;
  const outputPreview = cutText(text, { jsonBytes: MAX_PREVIEW_BYTES });
  return {
    id: execution.id,
    ...(execution.handoff && { handoff: execution.handoff }),
    target: execution.target,
    status,
    effective: { ...execution.profile, cache: execution.cache },
    startedAt: isoTime(startedMs),
    endedAt: endedMs === null ? null : isoTime(endedMs),
    durationMs,
    progress,
    ...(execution.workspaceDirectory !== undefined && { workspaceDirectory: execution.workspaceDirectory }),
    ...(execution.outputDirectory !== undefined && { outputDirectory: execution.outputDirectory }),
    ...(context && {
      selectedConnectionIds: context.selectedConnectionIds,
      explicitConnectionIds: context.explicitConnectionIds,
      sessionId: context.sessionId,
      agentRevision: context.revision,
      agentDirectory: context.cwd,
      new: context.new,
      intent: execution.intent,
      ...(execution.evidence && { evidencePersistence: execution.evidence.persistence }),
    }),
    outputPreview,
    outputBytes: Buffer.byteLength(text),
    outputComplete: !execution.truncated && outputPreview.length === text.length,
    failure,
  };
}

/** The record of an execution, as it stands or as `state` would have it. It shares its parts: write it at once. */
export function recordOf(execution: Execution, state?: ExecutionState): ExecutionRecordSchema {
  const { agentContext, evidence } = execution;
  const text = hideSecrets(execution.text, evidence?.secrets() ?? []);
  return {
    ...(agentContext && { connectionSources: agentContext.connectionSources ?? [] }),
    ...(agentContext?.hasHeardOfAccounts && { hasHeardOfAccounts: true as const }),
    version: 1,
    outcome: outcomeOf(execution, state, text),
    text,
    truncated: execution.truncated,
    tools: execution.tools,
    toolsTruncated: execution.toolsTruncated,
    snapshotReady: evidence?.snapshotReady ?? false,
    analysis: execution.analysis,
  };
}
