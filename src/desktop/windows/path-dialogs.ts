import type { Dialogs } from '../../platform/desktop.js';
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
    return (await this.dialogs.pick({ kind, many: true })) ?? [];
  }

  /** Null when the user cancels, and for any other mode than "export" and "import". */
  async chooseAgentBundle(mode: unknown): Promise<string | null> {
    const { exportAgent, importAgent, agentBundle } = this.texts();
    const filter = { name: agentBundle, extension: 'kestrov' };
    if (mode === 'export') return this.#save({ path: 'agent.kestrov', title: exportAgent, filter });
    if (mode !== 'import') return null;
    const chosen = await this.dialogs.pick({ kind: 'file', many: false, title: importAgent, filter });
    return chosen?.[0] ?? null;
  }

  saveOutput(name: string): Promise<string | null> {
    return this.#save({ path: name, title: this.texts().saveOutput });
  }

  saveReport(name: string): Promise<string | null> {
    const extension = name.endsWith('.pdf') ? 'pdf' : 'html';
    return this.#save({ path: name, filter: { name: this.texts().report, extension } });
  }

  async #save(options: Parameters<Dialogs['save']>[0]): Promise<string | null> {
    return (await this.dialogs.save(options)) ?? null;
  }
}
