import type { VopraAdapter } from '../../connections/service.js';
import type { AgentRequestContext, Call } from '../../contracts/call.js';
import { syslog as family } from '../../contracts/network/syslog.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import { outputRoot } from '../../kernel/output-root.js';
import type { OutputStore } from '../../outputs/service.js';
import type { SettingsStore } from '../../settings/service.js';
import { readEvidence } from '../logs/evidence-folder.js';
import type { SaveCall } from '../logs/syslog-saves.js';
import type { SyslogService } from '../logs/syslog-service.js';

export interface LogServices {
  readonly syslog: SyslogService;
  readonly vopra: VopraAdapter;
  readonly outputs: Pick<OutputStore, 'connectionSourcesForFiles'>;
  readonly store: Pick<SettingsStore, 'workspace' | 'outputPlace' | 'dataDirectory'>;
}

const FAILED = 'Syslog input unavailable or analysis failed. Check the authorized workspace file.';
const NOT_COLLECTED =
  'Syslog collection failed. Check the VOPRA connection and reduce limit if the result is oversized. Default collection needs no source timezone. For an explicit legacy time filter, verify its window separately.';

const ACCOUNT_DATA = 'This file holds data of a connected account. Read it with output.read.';

/** What the caller can put right is told in its own words. */
const explained =
  (detail: string) =>
  (error: unknown): never => {
    const tells = ['INVALID_REQUEST', 'AGENT_PROTECTED', 'OUTPUT_PATH_INVALID', 'VOPRA_CLI_UNAVAILABLE'];
    if (error instanceof Refusal && tells.includes(error.code)) throw error;
    throw new Refusal('EXECUTION_FAILED', detail).because(error);
  };

export function syslogHandlers({ syslog, vopra, store, outputs }: LogServices) {
  /** A run keeps the folders that it began with. */
  const workspaceOf = (agent: AgentRequestContext | undefined) => agent?.workspace ?? store.workspace();
  const saveOf = async (agent: AgentRequestContext | undefined, key = ''): Promise<SaveCall> => ({
    saveKey: `${agent?.executionId ?? 'user'}:${key}`,
    attribution: agent
      ? { source: 'agent', agentId: agent.agentId, executionId: agent.executionId }
      : { source: 'user', agentId: null, executionId: null },
    outputRoot: agent?.root ?? (await outputRoot({ dataDirectory: store.dataDirectory(), ...store.outputPlace() })),
  });

  /** A handler that does `work` in the workspace of whoever asks. */
  const within =
    <Input, Data>(work: (workspace: string, input: Input, call: Call) => Promise<Data>, failed = FAILED) =>
    (input: Input, call: Call) =>
      work(workspaceOf(call.agent), input, call).catch(explained(failed));

  return serve(family, {
    'syslog.collect': within(async (workspace, input, { signal }) => {
      if (!vopra.available()) throw new Refusal('VOPRA_CLI_UNAVAILABLE');
      return syslog.collect(workspace, input, vopra, signal);
    }, NOT_COLLECTED),
    'syslog.analyze': within((workspace, { path }, { agent, signal }) => {
      const permit = async (file: string) => {
        if (agent && (await outputs.connectionSourcesForFiles([file], workspace)).length > 0) {
          throw new Refusal('AGENT_PROTECTED', ACCOUNT_DATA);
        }
      };
      return syslog.analyze(workspace, { path, permit }, signal);
    }),
    'syslog.inspect': within((workspace, input) => syslog.pages.inspect(workspace, input)),
    'syslog.review': within((workspace, input) => syslog.pages.review(workspace, input)),
    'syslog.select': within((workspace, input) => syslog.pages.select(workspace, input)),
    'syslog.save': within(async (workspace, input, { agent, key, signal }) =>
      syslog.save(workspace, input, await saveOf(agent, key), signal),
    ),
    'syslog.reclassify': within((workspace, input, { signal }) => syslog.reclassify(workspace, input, signal)),
    'syslog.catalog': within(syslog.catalog),
    'syslog.evidence.read': within(readEvidence),
    'syslog.history.query': within(syslog.historyQuery),
    'syslog.history.read': within(syslog.historyRead),
    'syslog.history.summary': within(syslog.historySummary),
  });
}
