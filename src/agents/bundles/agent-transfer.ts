import { isAbsolute, join } from 'node:path';
import type { Connections } from '../../connections/service.js';
import type {
  AgentExportSchema,
  AgentImportPreviewResultSchema,
  AgentImportSchema,
  AgentTransferResultSchema,
} from '../../contracts/agents/bundles.js';
import { sha256 } from '../../kernel/json.js';
import { programFile } from '../../kernel/program-file.js';
import { SerialQueue } from '../../kernel/serial-queue.js';
import { threadOf } from '../../kernel/threads/thread.js';
import type { Skills } from '../../skills/service.js';
import type { AgentStore } from '../store/agent-store.js';
import { invalid } from './bundle-format.js';
import type { work } from './bundles.thread.js';
import { finishImport } from './finish-import.js';
import { packRequest } from './pack-request.js';
import { boundedResult, explainTransfer } from './transfer-result.js';

export interface TransferServices {
  readonly agents: Pick<AgentStore, 'get' | 'create'>;
  readonly connections: Pick<Connections, 'list'>;
  readonly skills: Pick<Skills, 'library' | 'imports' | 'plugins'>;
}

/** Everything that touches a whole bundle: it can take seconds and much memory. */
const inThread = threadOf<typeof work>(programFile('bundles.thread.js', import.meta.url), {
  timeoutMs: 10 * 60_000,
  memoryMb: 2_000,
});
export type InThread = typeof inThread;

/** Agents that travel: written into one file here, and made of such a file elsewhere. */
export class AgentTransfer {
  readonly #imports = new SerialQueue();
  readonly #active = new Set<Promise<unknown>>();

  /** `root` is the folder for what imported agents share. */
  constructor(
    private readonly services: TransferServices,
    private readonly root: string,
  ) {}

  export({ agentId, path }: AgentExportSchema): Promise<AgentTransferResultSchema> {
    return this.#counted(async () => {
      if (!isAbsolute(path)) throw invalid('Use an absolute file path.'); // that of another system
      const request = await packRequest(this.services, agentId, path);
      const notes = await inThread('packBundle', [request], { give: true });
      const checks = ['Explanation and export notes are embedded in the bundle.', ...notes];
      return boundedResult({ agentId, path, notesPath: path, checks, message: 'Export complete' }, 8);
    });
  }

  preview(path: string): Promise<AgentImportPreviewResultSchema> {
    const { connections, skills } = this.services;
    return this.#counted(async () => {
      const accounts = connections.list().map(({ id, label, connectorId }) => ({ id, label, connectorId }));
      return inThread('previewBundle', [path, { plugins: await skills.plugins.inventory(), accounts }]);
    });
  }

  /** Once for each key: a repeated request goes on where it stopped, or gets the first result again. */
  import({ path, review }: AgentImportSchema, key: string): Promise<AgentTransferResultSchema> {
    return this.#counted(() =>
      this.#imports.run(async () => {
        if (key.length === 0 || key.length > 120) throw invalid('Supply an idempotency key (1–120 characters)');
        const folder = join(this.root, sha256(key));
        const installed = await this.services.skills.plugins.inventory();
        const opened = await inThread('openImport', [{ path, review, folder, installed }]);
        return 'message' in opened
          ? opened
          : finishImport(this.services, { path, review, folder, key }, opened, inThread);
      }),
    );
  }

  isBusy(): boolean {
    return this.#active.size > 0;
  }

  /** Resolves when everything that goes on now has ended, well or not. */
  async settled(): Promise<void> {
    await Promise.allSettled(this.#active);
  }

  async #counted<Result>(work: () => Promise<Result>): Promise<Result> {
    const active = work();
    this.#active.add(active);
    try {
      return await active.catch(explainTransfer);
    } finally {
      this.#active.delete(active);
    }
  }
}
