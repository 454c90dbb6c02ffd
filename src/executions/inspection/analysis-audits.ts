import {
  AuditLogSchema,
  type AuditReceiptSchema,
  type ExecutionAuditSchema,
} from '../../contracts/executions/inspection.js';
import { Refusal } from '../../contracts/operation.js';
import { atomicFile } from '../../kernel/atomic-file.js';
import { managedPath } from '../../kernel/managed-path.js';
import { safeEvidence } from '../../kernel/redaction.js';
import { cutText } from '../../kernel/text.js';
import { textFile } from '../../kernel/text-file.js';
import type { ExecutionRecords } from '../records/execution-records.js';
import type { AgentFolders } from '../records/record-file.js';

const MAX_EVENTS = 32;
const MAX_DETAIL_CHARS = 500;
/** The longest detail: `MAX_EVENTS` of them leave the log readable, whatever stands in them. */
const MAX_DETAIL_BYTES = 1_600;
const MAX_LOG_BYTES = 65_536;

/** The logs of those who read evidence, each in a file of the agent whose evidence it is. */
export class AnalysisAudits {
  constructor(
    private readonly agents: AgentFolders,
    private readonly records: Pick<ExecutionRecords, 'secretsOf'>,
  ) {}

  async add({ phase, detail, ...reading }: ExecutionAuditSchema): Promise<AuditReceiptSchema> {
    const { agentId, executionId, auditId } = reading;
    const path = `.ruravo/analysis-events/${auditId}.json`;
    const at = new Date().toISOString();
    const event = { at, phase, ...(detail !== undefined && { detail: this.#safe(detail) }) };
    await this.agents.access(agentId, {}, async ({ directory }) => {
      const file = await managedPath(directory, path, true);
      const text = await textFile(file, MAX_LOG_BYTES);
      const log = text === null ? undefined : AuditLogSchema.parse(JSON.parse(text));
      if (log && (log.agentId !== agentId || log.executionId !== executionId)) {
        throw new Refusal('AGENT_CONFLICT', 'Analyse audit identity changed.');
      }
      const next: AuditLogSchema = {
        version: 1,
        action: 'analyse',
        auditId,
        agentId,
        executionId,
        startedAt: log?.startedAt ?? at,
        updatedAt: at,
        phase,
        modelExecution: false,
        events: [...(log?.events ?? []).slice(1 - MAX_EVENTS), event],
      };
      await atomicFile(file, JSON.stringify(next));
    });
    return { auditId, path };
  }

  #safe(detail: string): string {
    const { data } = safeEvidence(detail, this.records.secretsOf({}), MAX_DETAIL_CHARS);
    return cutText(data, { jsonBytes: MAX_DETAIL_BYTES });
  }
}
