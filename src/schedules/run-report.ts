import type { ConnectionBindingsSchema } from '../contracts/connections/connection-bindings.js';
import type { DataOf } from '../contracts/families.js';
import type { ExecutionRecords } from '../executions/service.js';
import type { OutputStore } from '../outputs/service.js';
import type { SettingsStore } from '../settings/service.js';
import type { Ask } from './ask.js';
import type { Run } from './state.js';

export interface ReportServices {
  readonly ask: Ask;
  readonly store: Pick<SettingsStore, 'outputPlace'>;
  readonly records: Pick<ExecutionRecords, 'find'>;
  readonly outputs: Pick<OutputStore, 'write'>;
}

/** Writes what became of a run into the output folder: a page to read, and beside it the record. */
export async function writeRunReport(services: ReportServices, workspace: string, run: Run): Promise<void> {
  const { store, records, outputs } = services;
  const record = run.executionId === null ? undefined : await records.find(run.executionId);
  const connectionSources: ConnectionBindingsSchema = record?.connectionSources ?? [];
  const attribution = {
    source: 'user' as const,
    agentId: null,
    executionId: null,
    ...(connectionSources.length > 0 && { connectionSources }),
  };
  const answer = run.executionId === null ? '' : await answerOf(services.ask, run.executionId);

  const place = { ...store.outputPlace(), workspace };
  // Without a request id: the run itself knows whether it is published, and an output folder takes only so many ids.
  const write = (path: string, content: string) =>
    outputs.write(place, { path, mode: 'override', content }, { attribution });
  await write(run.outputPath.replace(/result\.json$/, 'result.md'), reportText(run, answer));
  await write(run.outputPath, JSON.stringify({ ...run, publication: 'saved' }, undefined, 2));
}

async function answerOf(ask: Ask, executionId: string): Promise<string> {
  let answer = '';
  try {
    for (let cursor: string | null | undefined; cursor !== null; ) {
      const read: DataOf<'execution.output'> = await ask('execution.output', {
        executionId,
        ...(cursor && { cursor }),
      });
      answer += read.text;
      cursor = read.nextCursor;
      if (cursor === null && read.truncated) answer += '\n[Retained execution text was truncated.]';
    }
    return answer;
  } catch {
    return 'Execution text unavailable; inspect the retained execution record.';
  }
}

const reportText = (run: Run, answer: string): string =>
  [
    '# Scheduled result',
    '',
    `Status: ${run.status}`,
    `Scheduled: ${run.scheduledFor}`,
    `Started: ${run.startedAt}`,
    `Finished: ${run.endedAt}`,
    `Agent: ${run.agentId}`,
    `Execution: ${run.executionId ?? 'not started'}`,
    `Snapshot: ${run.collectionId ?? 'See Agent execution evidence'}`,
    `Syslog analysis: ${run.analysisRunId ?? 'See Agent execution evidence'}`,
    `Failure: ${run.failure ?? 'none'}`,
    '',
    'Inspect execution.output and execution.inspect for retained answer, progress and tools.',
    '',
    '## Retained Agent result',
    '',
    answer || 'No Agent result was produced.',
    '',
  ].join('\n');
