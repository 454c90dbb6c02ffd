import { Refusal } from '../../contracts/operation.js';
import { REMOVED_OUTPUT_GROUP } from '../../contracts/outputs/output-listing.js';
import type { OutputStatResultSchema } from '../../contracts/outputs/output-reading.js';
import type { OutputCleanResultSchema, OutputCleanSchema } from '../../contracts/outputs/output-removal.js';
import { Held } from '../../kernel/held.js';
import { allFiles } from '../listing.js';
import type { OutputFolder } from '../output-folder.js';
import { partByPart } from '../part-by-part.js';
import { archiveFiles } from './archive.js';

/** The files of a group as the user was told of them. */
interface Plan {
  readonly root: string;
  readonly agentId: string | null;
  readonly files: readonly OutputStatResultSchema[];
}

/** Empties a group of files in two steps, so that nothing goes which the user has not seen. */
export class Cleaning {
  readonly #plans = new Held<Plan>({ count: 100 });

  async prepare(folder: OutputFolder, { agentId }: OutputCleanSchema): Promise<OutputCleanResultSchema> {
    const entries =
      agentId === REMOVED_OUTPUT_GROUP
        ? await allFiles(folder, 'removed', undefined)
        : await allFiles(folder, '', agentId);
    const files = await partByPart(entries, ({ path }) => folder.stat(path));
    const token = this.#plans.hold({ root: folder.root, agentId, files });
    return { count: files.length, token, cleaned: false };
  }

  async confirm(folder: OutputFolder, { agentId, token = '' }: OutputCleanSchema): Promise<OutputCleanResultSchema> {
    const plan = this.#plans.find(token);
    if (plan?.root !== folder.root || plan.agentId !== agentId) {
      throw new Refusal('INVALID_REQUEST', 'Prepare Clean All again before confirming.');
    }
    for (const { path, sha256 } of plan.files) {
      if ((await folder.stat(path)).sha256 !== sha256) {
        throw new Refusal('OUTPUT_MATCH_CONFLICT', 'Output changed. Cancel and prepare Clean All again.');
      }
    }
    const paths = plan.files.map(({ path }) => path);
    await archiveFiles(folder, paths, 'deleted');
    this.#plans.forget((known) => known === plan);
    return { count: paths.length, token, cleaned: true };
  }
}
