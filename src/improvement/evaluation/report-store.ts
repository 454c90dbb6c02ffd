import { readdir } from 'node:fs/promises';
import { type ReportSchema, ReportSchema as Schema } from '../../contracts/improvement/evaluations.js';
import { Refusal } from '../../contracts/operation.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { isMissing } from '../../kernel/errors.js';
import { managedPath } from '../../kernel/managed-path.js';
import { textFile } from '../../kernel/text-file.js';

const FOLDER = '.ruravo/evaluations';
const REPORT = /^([0-9a-f-]{36})\.json$/;

/** The reports of a workspace, a file for each. None is ever removed. */
export class ReportStore {
  constructor(private readonly workspace: string) {}

  /** Fails when a single one cannot be read: what is missing here would be run and paid for once more. */
  async all(): Promise<ReportSchema[]> {
    const names = await managedPath(this.workspace, FOLDER)
      .then((folder) => readdir(folder))
      .catch((error) => {
        if (isMissing(error)) return [];
        throw error;
      });
    const ids = names.sort().flatMap((name) => REPORT.exec(name)?.[1] ?? []);
    const reports = await Promise.all(ids.map((id) => this.find(id)));
    return reports.filter((report) => report !== undefined);
  }

  async find(id: string): Promise<ReportSchema | undefined> {
    const text = await textFile(await managedPath(this.workspace, `${FOLDER}/${id}.json`));
    if (text === null) return undefined;
    try {
      return Schema.parse(JSON.parse(text));
    } catch (cause) {
      const refusal = new Refusal('AGENT_STORAGE_FAILED', `The evaluation report ${id} cannot be read.`);
      throw refusal.because(cause);
    }
  }

  async save(report: ReportSchema): Promise<void> {
    const path = await managedPath(this.workspace, `${FOLDER}/${report.id}.json`, true);
    await sweepStaged(path);
    await atomicFile(path, JSON.stringify(report), { durable: true }); // what it began is paid for
  }
}
