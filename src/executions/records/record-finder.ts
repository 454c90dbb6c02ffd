import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { Refusal } from '../../contracts/operation.js';
import { type AgentFolder, executionIds, recordPath } from '../../formats/execution-files.js';
import { fileStamp } from '../../kernel/regular-file.js';
import { type AgentFolders, readRecord } from './record-file.js';

/** Finds the record of an execution without asking every agent for it. */
export class RecordFinder {
  /** Only says where to look: the agent may be gone by now, or another workspace open. */
  readonly #owners = new Map<string, string>();
  /** An answer is read page by page; only its first page costs a reading. */
  #last: { readonly stamp: string; readonly record: ExecutionRecordSchema } | undefined;

  constructor(private readonly agents: AgentFolders) {}

  note(executionId: string, agentId: string): void {
    this.#owners.set(executionId, agentId);
  }

  async find(executionId: string, read = readRecord): Promise<ExecutionRecordSchema | undefined> {
    const record = await this.#readFromOwner(executionId, read);
    if (record) return record;
    const learn = async ({ id: agentId, directory }: AgentFolder) => {
      for (const id of await executionIds(directory)) this.note(id, agentId);
    };
    await Promise.all((await this.agents.list()).map(learn));
    return this.#readFromOwner(executionId, read);
  }

  async #readFromOwner(executionId: string, read: typeof readRecord): Promise<ExecutionRecordSchema | undefined> {
    const owner = this.#owners.get(executionId);
    if (owner === undefined) return undefined;
    try {
      return await this.agents.access(owner, {}, async (agent) => {
        const stamp = await fileStamp(recordPath(agent.directory, executionId));
        if (stamp === undefined) return undefined;
        if (stamp === this.#last?.stamp) return this.#last.record;
        const record = await read(agent, executionId);
        if (record && read === readRecord) this.#last = { stamp, record };
        return record;
      });
    } catch (error) {
      if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') return undefined;
      throw error;
    }
  }
}
