import { mkdir, mkdtemp, readdir, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { OutputAttributionSchema, OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import type { OutputWriteSchema } from '../contracts/outputs/output-write.js';
import { OutputStore } from './output-store.js';
import type { WriteOptions } from './write.js';

export const byUser: OutputAttributionSchema = { source: 'user', agentId: null, executionId: null };
export const byAgent = (agentId: string, ...accounts: string[]): OutputAttributionSchema => ({
  source: 'agent',
  agentId,
  executionId: `run of ${agentId}`,
  ...(accounts.length > 0 && {
    connectionSources: accounts.map((connectionId) => ({ connectionId, capabilities: ['mail.read'] })),
  }),
});

/** An output store over a workspace of its own, with short ways to its files. */
export class OutputLab {
  readonly root: string;
  store: OutputStore;

  private constructor(readonly workspace: string) {
    this.root = join(workspace, 'output');
    this.store = this.reopened();
  }

  static async open(): Promise<OutputLab> {
    const workspace = await realpath(await mkdtemp(join(tmpdir(), 'outputs-')));
    await mkdir(join(workspace, '.ruravo'));
    return new OutputLab(workspace);
  }

  /** What a new start of the application sees. */
  reopened(): OutputStore {
    this.store = new OutputStore(this.workspace, async ({ title }) => Buffer.from(`PK ${title}`));
    return this.store;
  }

  /** As the application's own services write what they keep account of themselves. */
  keep(path: string, content: string): Promise<OutputWriteResultSchema> {
    return this.store.write(this, { mode: 'override', path, content }, { attribution: byUser });
  }

  write(
    path: string,
    content: string,
    {
      requestId = crypto.randomUUID(),
      attribution = byUser,
      isCancelled,
      ...request
    }: Partial<WriteOptions & OutputWriteSchema> = {},
  ): Promise<OutputWriteResultSchema> {
    const options = { requestId, attribution, ...(isCancelled && { isCancelled }) };
    return this.store.write(this, { mode: 'override', ...request, path, content }, options);
  }

  /** Puts a file there without asking the store. */
  async place(path: string, content: string | Uint8Array): Promise<void> {
    await mkdir(dirname(join(this.root, path)), { recursive: true });
    await writeFile(join(this.root, path), content);
  }

  text(path: string): Promise<string> {
    return readFile(join(this.root, path), 'utf8');
  }

  async manifest(): Promise<{ files: Record<string, OutputWriteResultSchema>; receipts: Record<string, unknown> }> {
    return JSON.parse(await this.text('.ruravo/manifest.json'));
  }

  /** Every file that is there, but for the manifest. */
  async files(): Promise<string[]> {
    const entries = await readdir(this.root, { recursive: true, withFileTypes: true });
    const paths = entries.flatMap((entry) => (entry.isFile() ? [join(entry.parentPath, entry.name)] : []));
    return paths
      .map((path) => path.slice(this.root.length + 1))
      .filter((path) => path !== '.ruravo/manifest.json')
      .sort();
  }

  close(): Promise<void> {
    return rm(this.workspace, { recursive: true });
  }
}
