import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { EffectiveProfile } from '../../contracts/executions/model-runs.js';
import type { OutputReportInput, OutputReportResult, ReportFormat } from '../../contracts/outputs/conversion.js';
import { canonicalPath } from '../../kernel/canonical-path.js';
import { entryAt } from '../../kernel/managed-path.js';
import { outputRoot } from '../../kernel/output-root.js';
import { cutText } from '../../kernel/text.js';
import { Conversion, type ConversionParts, type Folders } from './conversion.js';
import { freeDestination, refuse } from './destination.js';

/** Where files are taken from: the workspace and, when the user has chosen one, its output folder. */
export interface ReportPlace {
  readonly workspace: string;
  readonly configured: string | null | undefined;
}

type InputOf<Action extends OutputReportInput['action']> = Extract<OutputReportInput, { action: Action }>;

const missing = { open: 'no program', reveal: 'no file manager' } as const;

const MAX_RUNNING = 4;
const MAX_KEPT = 100;

/** Converts files of the output folder into reports. What it knows of them ends with the application. */
export class OutputReports {
  readonly #conversions = new Map<string, Conversion>();

  constructor(
    private readonly dataDirectory: string,
    private readonly parts: ConversionParts,
  ) {}

  async invoke(input: OutputReportInput, place: ReportPlace, profile: EffectiveProfile): Promise<OutputReportResult> {
    const folders = {
      workspace: await canonicalPath(place.workspace),
      outputs: await outputRoot({ dataDirectory: this.dataDirectory, ...place }),
    };
    if (input.action === 'prepare') return this.#prepare(input, folders);
    if (input.action === 'start') return this.#start(input, folders, profile);

    const conversion = this.#conversions.get(input.id);
    if (conversion?.folders.workspace !== folders.workspace) {
      return refuse('Conversion is unavailable in this workspace. Check Output for saved reports.');
    }
    if (input.action === 'cancel') await conversion.cancel();
    if (input.action === 'open' || input.action === 'reveal') {
      const { status, destination } = conversion.result;
      if (status !== 'succeeded' || !destination) return refuse('No downloaded report is available.');
      await this.parts.desktop[input.action](destination).catch(async () => {
        if (!(await entryAt(destination)))
          refuse('The report is no longer where it was saved. Output has a copy of it.');
        refuse(`The report is saved, but ${missing[input.action]} on this computer could show it.`);
      });
    }
    return conversion.result;
  }

  get isBusy(): boolean {
    return this.#running.length > 0;
  }

  async stop(): Promise<void> {
    await Promise.all(this.#running.map((conversion) => conversion.cancel()));
  }

  get #running(): Conversion[] {
    return [...this.#conversions.values()].filter(({ isRunning }) => isRunning);
  }

  async #prepare({ path, format, choose }: InputOf<'prepare'>, folders: Folders): Promise<OutputReportResult> {
    const { sha256 } = await this.parts.outputs.reportSource(placeOf(folders), path);
    const { desktop } = this.parts;
    const suggested = join(await desktop.downloads(), reportName(path, format));
    const destination = choose ? await desktop.savePath(suggested) : suggested;
    return { status: 'ready', destination, sha256, message: '' };
  }

  async #start(request: InputOf<'start'>, folders: Folders, profile: EffectiveProfile): Promise<OutputReportResult> {
    const known = this.#known(request, folders);
    if (known) return known;
    const { path, format, destination, sha256 } = request;
    const downloads = await this.parts.desktop.downloads();
    if (dirname(destination) === downloads) await mkdir(downloads, { recursive: true }); // nobody has downloaded yet
    await freeDestination(destination, format, Object.values(folders));
    const source = await this.parts.outputs.reportSource(placeOf(folders), path, sha256);
    if (source.attribution?.connectionSources?.length && !(await this.parts.model.mayHearOfAccounts(profile))) {
      refuse(
        'This file holds data of connected accounts, which goes only to a model behind HTTPS. Choose another High model.',
      );
    }
    const sinceThen = this.#known(request, folders);
    if (sinceThen) return sinceThen;

    const conversion = new Conversion(request, folders, this.parts);
    this.#conversions.set(request.id, conversion);
    this.#forgetOldest();
    void conversion.run(source, profile);
    return conversion.result;
  }

  /** What is known of the same request. Refuses one that cannot begin now. */
  #known(request: InputOf<'start'>, { workspace }: Folders): OutputReportResult | undefined {
    const known = this.#conversions.get(request.id);
    if (known) {
      const isSame = JSON.stringify(known.request) === JSON.stringify(request) && known.folders.workspace === workspace;
      return isSame ? known.result : refuse('This conversion ID belongs to another request.');
    }
    if (this.#running.length >= MAX_RUNNING) refuse('Wait for a report conversion to finish.');
    return undefined;
  }

  #forgetOldest(): void {
    if (this.#conversions.size <= MAX_KEPT) return;
    const ended = [...this.#conversions].find(([, { isRunning }]) => !isRunning);
    if (ended) this.#conversions.delete(ended[0]);
  }
}

const placeOf = ({ workspace, outputs }: Folders) => ({ workspace, configured: outputs });

/** "a/q3 summary.ui.json" becomes "q3 summary-report-1a2b3c4d.pdf". */
function reportName(path: string, format: ReportFormat): string {
  const name = path
    .slice(path.lastIndexOf('/') + 1)
    .replace(/\.ui\.json$/i, '')
    .replace(/\.[^.]*$/, '');
  return `${cutText(name, { bytes: 200 })}-report-${randomUUID().slice(0, 8)}.${format}`;
}
