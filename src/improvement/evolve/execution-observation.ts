import type { AgentContext } from '../../contracts/agents/agent-context.js';
import {
  type AnalysisSchema,
  TRANSPORT_DIAGNOSTIC,
  type TraceEventSchema,
} from '../../contracts/executions/analysis.js';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import type { ToolEvidenceSchema } from '../../contracts/executions/tool-evidence.js';
import type { EvolveObservationSchema } from '../../contracts/improvement/observation.js';
import type { ExecutionSnapshot } from '../../formats/execution-snapshot.js';
import { cutText } from '../../kernel/text.js';

/** What a run that has ended says of its agent. Models read this, so the order of keys stays as it is. */
export function executionRecordToObservation(
  record: ExecutionRecordSchema,
  told: Partial<ExecutionSnapshot> | null,
): EvolveObservationSchema {
  const { outcome, tools, analysis } = record;
  const { id, failure, outputPreview } = outcome;
  const success = outcome.status === 'succeeded';
  const output = record.text || outputPreview;
  const prompt = told?.prompt?.trim() ? told.prompt : undefined;
  const promptMissing = prompt === undefined;
  return {
    task: {
      id,
      input: prompt ?? '',
      metadata: {
        promptMissing,
        taskRequestCount: (!analysis?.truncated && countOf(analysis, 'request', 'Model request')) || null,
        cacheWarmingCount: countOf(analysis, 'runtime', 'Cache warming usage'),
        retryOrDiagnosticCount: countOf(analysis, 'runtime', TRANSPORT_DIAGNOSTIC),
        truncation: {
          outputTruncated: record.truncated,
          toolsTruncated: record.toolsTruncated,
          analysisTruncated: analysis?.truncated ?? false,
          snapshotMissing: promptMissing,
        },
        snapshotContext: told?.context ? rightsIn(told.context) : null,
        tailDiagnostics: (analysis?.events ?? []).filter(isDiagnostic).slice(-5).map(shortened),
      },
    },
    trajectory: {
      task_id: id,
      output,
      steps: tools.map((call, index) => ({
        turn: index + 1,
        tool: toolOf(call),
        status: call.status,
        error: call.operationError ?? null,
      })),
      conversation: tools.flatMap(messagesOf),
    },
    feedback: {
      success,
      score: success ? (tools.some(hasFailed) ? 0.75 : 1) : output === '' ? 0 : 0.35,
      detail: failure?.message || outputPreview,
      raw: {},
    },
  };
}

const toolOf = ({ operation, name }: ToolEvidenceSchema): string => operation ?? name;

const hasFailed = ({ status, operationSucceeded }: ToolEvidenceSchema): boolean =>
  status === 'failed' || operationSucceeded === false;

function messagesOf(call: ToolEvidenceSchema): Record<string, unknown>[] {
  const tool = toolOf(call);
  const asked = { role: 'assistant', tool_calls: [{ function: tool, arguments: { cmd: tool } }] };
  if (!hasFailed(call) && !call.operationError) return [asked];
  return [asked, { role: 'tool', content: `ERROR: ${call.operationError || 'tool call failed'}` }];
}

const countOf = (analysis: AnalysisSchema | undefined, kind: string, label: string): number | null =>
  analysis ? analysis.events.filter((event) => event.kind === kind && event.label === label).length : null;

const isDiagnostic = ({ kind, data }: TraceEventSchema): boolean =>
  kind === 'runtime' || (kind === 'tool-end' && /error|denied|failed|unavailable|forbidden/i.test(data));

const shortened = ({ kind, label, data, truncated }: TraceEventSchema) => ({
  kind,
  label,
  data: cutText(data, { units: 300 }),
  truncated,
});

/** What the run was allowed to use. */
function rightsIn(context: AgentContext) {
  const { bash, codemode, coding, ontologyAccess, enabledConnectors, selectedConnectionIds, connections } = context;
  return {
    bash: Boolean(bash),
    codemode: Boolean(codemode),
    coding: Boolean(coding),
    ontologyAccess: ontologyAccess ?? 'none',
    enabledConnectors: enabledConnectors ?? [],
    selectedConnectionIds: selectedConnectionIds ?? [],
    connectedAccounts: (connections ?? []).map(({ connectionId, capabilities }) => ({ connectionId, capabilities })),
  };
}
