import type { TraceEventSchema, UsageSchema } from '../../../contracts/executions/analysis.js';
import type { ExecutionRecordSchema } from '../../../contracts/executions/execution-record.js';
import { readJson } from '../../../contracts/json.js';
import type { OutputWriteResultSchema } from '../../../contracts/outputs/output-result.js';
import type { Snapshot, TimelineFilter } from './evidence.js';

type Record = ExecutionRecordSchema;

export const eventsOf = ({ analysis }: Record): readonly TraceEventSchema[] => analysis?.events ?? [];

/** The tokens of all answers together; nothing when none has told. One answer without an estimate leaves all without. */
export function totalUsage({ analysis }: Record): UsageSchema | undefined {
  const [first, ...others] = analysis?.usage ?? [];
  return first && others.reduce(addUsage, first);
}

const addUsage = (a: UsageSchema, b: UsageSchema): UsageSchema => ({
  input: a.input + b.input,
  output: a.output + b.output,
  cacheRead: a.cacheRead + b.cacheRead,
  cacheWrite: a.cacheWrite + b.cacheWrite,
  totalTokens: a.totalTokens + b.totalTokens,
  estimatedUSD: a.estimatedUSD === null || b.estimatedUSD === null ? null : a.estimatedUSD + b.estimatedUSD,
});

/** Evidence that was cut is no JSON any longer. */
const read = <Data>(json: string) => (readJson(json) ?? undefined) as Partial<Data> | undefined;

/** Every file that the execution has published, as it was written last. */
export function outputsOf(record: Record): OutputWriteResultSchema[] {
  const outputs = new Map<string, OutputWriteResultSchema>();
  for (const { kind, data } of eventsOf(record)) {
    const output = kind === 'output' ? read<OutputWriteResultSchema>(data) : undefined;
    if (output?.path) outputs.set(output.path, output as OutputWriteResultSchema);
  }
  return [...outputs.values()];
}

export interface ToolRow {
  name: string;
  calls: number;
  succeeded: number;
  failed: number;
  /** The calls that have ended, and how long they took together. */
  ended: number;
  milliseconds: number;
}

/** A call of the application counts as the operation that it asked for. */
export function toolRows({ tools }: Pick<Record, 'tools'>): ToolRow[] {
  const rows = new Map<string, ToolRow>();
  for (const { name, operation = name, status, operationSucceeded, startedAt, endedAt } of tools) {
    const row = rows.get(operation) ?? {
      name: operation,
      calls: 0,
      succeeded: 0,
      failed: 0,
      ended: 0,
      milliseconds: 0,
    };
    rows.set(operation, row);
    row.calls++;
    if (status === 'failed' || operationSucceeded === false) row.failed++;
    else if (status === 'succeeded') row.succeeded++;
    if (!endedAt) continue;
    row.ended++;
    row.milliseconds += Math.max(0, Date.parse(endedAt) - Date.parse(startedAt));
  }
  return [...rows.values()];
}

interface ApplicationCall {
  callId: string;
  arguments: { operation?: string; input?: { agentId?: string; path?: string } };
}

/** The files of its own that the agent was seen to read, by whichever tool, repeats included. */
export function observedReads(record: Record, agentId: string): string[] {
  const byTools = record.tools.flatMap(({ status, resource }) =>
    status === 'succeeded' && resource ? [resource] : [],
  );
  const answered = new Set(record.tools.flatMap((tool) => (tool.operationSucceeded ? [tool.callId] : [])));
  const byOperation = eventsOf(record).flatMap(({ kind, label, data }) => {
    if (kind !== 'tool-start' || label !== 'ruruvevev') return [];
    const { callId, arguments: asked } = read<ApplicationCall>(data) ?? {};
    const { agentId: owner, path } = asked?.input ?? {};
    const counts = asked?.operation === 'resources.read' && owner === agentId && callId && answered.has(callId);
    return counts && path ? [path] : [];
  });
  return [...byTools, ...byOperation];
}

export interface SkillRow {
  path: string;
  /** The folder of the skill. */
  name: string;
  content: string;
  /** How often the skill's instructions were read. */
  reads: number;
  /** Everything that was read in the skill's folder. */
  files: string[];
}

/** The skills that the agent had at its start. */
export function skillRows(snapshot: Snapshot | undefined, reads: readonly string[]): SkillRow[] {
  const resources = Object.entries(snapshot?.context?.resources ?? {});
  return resources
    .filter(([path]) => path.endsWith('/SKILL.md'))
    .map(([path, content]) => {
      const folder = path.slice(0, -'SKILL.md'.length);
      const files = reads.filter((file) => file.startsWith(folder));
      const name = folder.split('/').at(-2) ?? '';
      return { path, name, content, files, reads: files.filter((file) => file === path).length };
    });
}

export function timelineOf(
  record: Record,
  { kind, query }: Pick<TimelineFilter, 'kind' | 'query'>,
): readonly TraceEventSchema[] {
  const wanted = query.toLowerCase();
  return eventsOf(record).filter(
    (event) =>
      (kind === 'all' || event.kind === kind) &&
      (!wanted || `${event.label} ${event.data}`.toLowerCase().includes(wanted)),
  );
}

/** For reading: JSON is indented, also when it comes as text. Any other text stays as it is. */
export function pretty(value: unknown): string {
  if (typeof value !== 'string') return JSON.stringify(value, null, 2) ?? 'null';
  try {
    return JSON.stringify(JSON.parse(value), null, 2);
  } catch {
    return value;
  }
}
