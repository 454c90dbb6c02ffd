import { Refusal } from '../../contracts/operation.js';
import { CodedError } from '../../kernel/errors.js';
import type { Dialogs, PickOptions, SaveOptions } from '../../platform/desktop.js';
import type { HostTexts } from '../texts.js';

/** Lets the user choose files and folders in the system's own dialogs. */
export class PathDialogs {
  constructor(
    private readonly dialogs: Dialogs,
    private readonly texts: () => HostTexts,
  ) {}

  /** `options` comes from a page. */
  async pick(options: unknown): Promise<string[]> {
    const kind = (options as { mode?: unknown } | null)?.mode === 'file' ? 'file' : 'folder';
    return this.#pick({ kind, many: true });
  }

  /** Null when the user cancels, and for any other mode than "export" and "import". */
  async chooseAgentBundle(mode: unknown): Promise<string | null> {
    const { exportAgent, importAgent, agentBundle } = this.texts();
    const filter = { name: agentBundle, extension: 'kestrov' };
    if (mode === 'export') return this.#save({ path: 'agent.kestrov', title: exportAgent, filter });
    if (mode !== 'import') return null;
    const [chosen = null] = await this.#pick({ kind: 'file', many: false, title: importAgent, filter });
    return chosen;
  }

  saveOutput(name: string): Promise<string | null> {
    return this.#save({ path: name, title: this.texts().saveOutput });
  }

  saveReport(name: string): Promise<string | null> {
    const extension = name.endsWith('.pdf') ? 'pdf' : 'html';
    return this.#save({ path: name, filter: { name: this.texts().report, extension } });
  }

  async #pick(options: PickOptions): Promise<string[]> {
    return (await this.dialogs.pick(options).catch(this.#explain)) ?? [];
  }

  async #save(options: SaveOptions): Promise<string | null> {
    return (await this.dialogs.save(options).catch(this.#explain)) ?? null;
  }

  readonly #explain = (error: Error): never => {
    const isMissing = error instanceof CodedError && error.code === 'no-dialog-program';
    throw new Refusal('INVALID_REQUEST', isMissing ? this.texts().noDialogProgram : error.message);
  };
}
