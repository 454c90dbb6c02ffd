import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { ExecutionRecordSchema } from '../contracts/executions/execution-record.js';
import { UuidSchema } from '../contracts/identifiers.js';
import { isMissing } from '../kernel/errors.js';
import { KeyedQueue } from '../kernel/keyed-queue.js';
import { managedPath } from '../kernel/managed-path.js';
import { fileStamp, type RegularFile, readBeginning, readRegularFile } from '../kernel/regular-file.js';
import { SerialQueue } from '../kernel/serial-queue.js';

/** An agent and the folder that holds its files. */
export interface AgentFolder {
  readonly id: string;
  readonly directory: string;
}

/** Each execution has a folder of its name in here, among its agent's files. */
export const EXECUTIONS = '.ruravo/executions';
/** No record is saved larger, so that every one can be read again. */
export const MAX_RECORD_BYTES = 8 * 2 ** 20;

/** Every execution of the agent that has left a folder. */
export async function executionIds(directory: string): Promise<string[]> {
  const names = await readdir(await managedPath(directory, EXECUTIONS)).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  return names.filter((name) => UuidSchema.safeParse(name).success);
}

export const recordPath = (directory: string, executionId: string): string =>
  join(directory, EXECUTIONS, executionId, 'record.json');

/** A record without the trace of what was sent and received, which is most of it. Only its JSON has been checked. */
export type RecordHead = Omit<ExecutionRecordSchema, 'analysis'>;

/** What the trace begins with, at the end of a record. */
const TRACE = ',"analysis":{';
/** Mostly the first is enough. */
const HEAD_BYTES = [2 ** 13, 2 ** 17];
const READ_AT_ONCE = 32;

interface Known<Digest> {
  readonly stamp?: string | undefined;
  readonly digest?: Digest | undefined;
  /** The execution had ended by then, and nothing changes its head any more. */
  readonly isFinal?: boolean;
}

/**
 * What lists need of many records. Each is read once; then a look at its entry tells whether it has changed, and one whose
 * execution has ended is not looked at again.
 */
export class RecordDigests<Digest> {
  readonly #known = new Map<string, Map<string, Known<Digest>>>();
  readonly #looking = new KeyedQueue();
  /** Many agents can be asked at once, and what is read takes memory. */
  readonly #reading = new SerialQueue();

  constructor(
    /** Undefined, or a failure, for a record that tells nothing. */
    private readonly digest: (
      agent: AgentFolder,
      executionId: string,
      head: RecordHead,
    ) => Digest | undefined | Promise<Digest | undefined>,
    /** False for what can change without its record. */
    private readonly holds: (digest: Digest) => boolean = () => true,
  ) {}

  /** The digests of the executions whose records can be read, in the order of the ids. */
  of(agent: AgentFolder, ids: readonly string[]): Promise<Digest[]> {
    return this.#looking.run(agent.directory, async () => {
      const known = this.#known.get(agent.directory) ?? new Map<string, Known<Digest>>();
      this.#known.set(agent.directory, known);
      const isCurrent = async (id: string) => {
        const { stamp, digest } = known.get(id) ?? {};
        if (stamp === undefined || (digest !== undefined && !this.holds(digest))) return false;
        return stamp === (await fileStamp(recordPath(agent.directory, id)).catch(() => undefined));
      };
      const open = ids.filter((id) => !known.get(id)?.isFinal);
      const current = await Promise.all(open.map(isCurrent));
      const changed = open.filter((_, index) => !current[index]);
      for (let start = 0; start < changed.length; start += READ_AT_ONCE) {
        const some = changed.slice(start, start + READ_AT_ONCE);
        const read = async (id: string) => known.set(id, await this.#read(agent, id));
        await this.#reading.run(() => Promise.all(some.map(read)));
      }
      return ids.flatMap((id) => known.get(id)?.digest ?? []);
    });
  }

  async #read(agent: AgentFolder, executionId: string): Promise<Known<Digest>> {
    try {
      const file = await readHead(recordPath(agent.directory, executionId));
      if (!file) return {};
      const head = headOf(file.bytes);
      const digest = await this.digest(agent, executionId, head);
      const hasEnded = /^(succeeded|failed|cancelled)$/.test(head.outcome?.status);
      return { stamp: file.stamp, digest, isFinal: digest !== undefined && hasEnded };
    } catch {
      return {}; // whoever asks for the execution itself learns what is wrong with its record
    }
  }
}

/** As much of a record as holds its head. */
async function readHead(path: string): Promise<RegularFile | undefined> {
  for (const count of HEAD_BYTES) {
    const beginning = await readBeginning(path, count);
    if (!beginning || beginning.bytes.includes(TRACE)) return beginning;
  }
  return readRegularFile(path, MAX_RECORD_BYTES);
}

export function headOf(record: Buffer): RecordHead {
  const end = record.indexOf(TRACE);
  return JSON.parse(end < 0 ? record.toString('utf8') : `${record.toString('utf8', 0, end)}}`);
}
