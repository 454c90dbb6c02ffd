import { join } from 'node:path';
import type { ChatImageSchema } from '../../contracts/executions/attachments.js';
import type { EffectiveProfile } from '../../contracts/executions/model-runs.js';
import { errorMetadata } from '../../contracts/failure.js';
import { Refusal } from '../../contracts/operation.js';
import type { OutputReportResult, ReportStart } from '../../contracts/outputs/conversion.js';
import { copyNewFile } from '../../kernel/atomic-file.js';
import { programFile } from '../../kernel/program-file.js';
import { cutText } from '../../kernel/text.js';
import { threadOf } from '../../kernel/threads/thread.js';
import type { OutputStore } from '../output-store.js';
import type { ReportSource } from '../report-source.js';
import type { work } from './conversion.thread.js';
import { freeDestination } from './destination.js';
import { reportPrompt } from './prompt.js';
import { parseReportReply } from './reply.js';
import type { ReportModel } from './report-model.js';

export interface ReportDesktop {
  downloads(): Promise<string>;
  /** Null when the user cancels. */
  savePath(suggested: string): Promise<string | null>;
  /** Prints a page in UTF-8, which is gone afterwards. */
  pdf(page: Uint8Array): Promise<Uint8Array>;
  open(path: string): Promise<void>;
  reveal(path: string): Promise<void>;
}

export interface ConversionParts {
  readonly outputs: Pick<OutputStore, 'reportSource' | 'publishReport'>;
  readonly desktop: ReportDesktop;
  readonly model: ReportModel;
}

/** The folders at the time of the request, with links resolved. */
export interface Folders {
  readonly workspace: string;
  readonly outputs: string;
}

const MODEL_MS = 180_000;

const inThread = threadOf<typeof work>(programFile('conversion.thread.js', import.meta.url), {
  timeoutMs: 30_000,
  memoryMb: 800,
});

/** One file on its way to a report. */
export class Conversion {
  readonly #stopping = new AbortController();
  #isCommitting = false;
  #result: OutputReportResult;

  constructor(
    readonly request: ReportStart,
    readonly folders: Folders,
    private readonly parts: ConversionParts,
  ) {
    const { id, destination } = request;
    this.#result = { id, status: 'running', destination, message: 'Reading source…' };
  }

  get result(): OutputReportResult {
    return { ...this.#result };
  }

  get isRunning(): boolean {
    return this.#result.status === 'running';
  }

  /** Does nothing once the report is being published. */
  async cancel(): Promise<void> {
    if (!this.isRunning || this.#isCommitting) return;
    this.#stopping.abort();
    try {
      await this.parts.model.cancel(this.#target);
    } finally {
      this.#tell({ status: 'cancelled', message: 'Conversion stopped.' });
    }
  }

  /** Never rejects: `result` tells what became of it. */
  async run(source: ReportSource, profile: EffectiveProfile): Promise<void> {
    try {
      await this.#convert(source, profile);
    } catch (error) {
      if (this.#stopping.signal.aborted) return;
      const saved = this.#result.outputPath ? ' The report was saved in Output, but downloading failed.' : '';
      this.#tell({ status: 'failed', message: `${cutText(messageOf(error), { units: 3_500 })}${saved}` });
    }
  }

  get #target(): string {
    return `report-${this.request.id}`;
  }

  #tell(change: Partial<OutputReportResult>): void {
    this.#result = { ...this.#result, ...change };
  }

  /** Goes on to the next step, unless the user has stopped the conversion. */
  #proceed(message: string): void {
    this.#stopping.signal.throwIfAborted();
    this.#tell({ message });
  }

  async #convert({ bytes, attribution }: ReportSource, profile: EffectiveProfile): Promise<void> {
    const { path, format, requirements } = this.request;
    const { signal } = this.#stopping;
    const { source, file } = await inThread('read', [path, bytes], { signal, give: true });

    this.#proceed('Report Converter Agent is writing the report…');
    const answer = await this.#ask(reportPrompt(source, format, requirements), profile, source.images);
    signal.throwIfAborted();
    const reply = parseReportReply(answer);
    if (reply.status === 'declined') return this.#tell(reply);

    const picture = source.images.length > 0 ? file : undefined;
    const page = await inThread('write', [reply.html, path, picture], { signal, give: true });
    this.#proceed('Preparing the downloaded report…');
    const report = format === 'pdf' ? await this.parts.desktop.pdf(page) : page;
    signal.throwIfAborted();
    this.#isCommitting = true;
    const destination = await this.#save(report, attribution);
    this.#tell({ status: 'succeeded', destination, message: reply.message });
  }

  async #ask(prompt: string, profile: EffectiveProfile, images: readonly ChatImageSchema[]): Promise<string> {
    const { model } = this.parts;
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<never>((_, reject) => {
      timer = setTimeout(() => {
        model
          .cancel(this.#target)
          .catch((error) => console.error('A report conversion goes on after its time:', error));
        reject(new Error('Conversion timed out. Try a smaller file or simpler requirements.'));
      }, MODEL_MS);
    });
    try {
      return await Promise.race([model.generate(this.#target, prompt, profile, images), late]);
    } finally {
      clearTimeout(timer);
    }
  }

  /** Saves in the output folder first, so that a report that cannot be downloaded is not lost. */
  async #save(report: Uint8Array, attribution: ReportSource['attribution']): Promise<string> {
    const { id, format, destination } = this.request;
    const { workspace, outputs } = this.folders;
    const sources = attribution?.connectionSources;
    const published = await this.parts.outputs.publishReport(
      { workspace, configured: outputs },
      `converted-reports/${id}/report.${format}`,
      report,
      {
        requestId: id,
        attribution: {
          source: 'user',
          agentId: null,
          executionId: null,
          ...(sources && { connectionSources: sources }),
        },
        isCancelled: () => this.#stopping.signal.aborted,
      },
    );
    this.#tell({ outputPath: published.path });
    const target = await freeDestination(destination, format, [workspace, outputs]);
    await copyNewFile(join(outputs, published.path), target);
    return target;
  }
}

function messageOf(error: unknown): string {
  if (error instanceof Refusal && !error.detail) return errorMetadata[error.code].message;
  return (error instanceof Error && error.message) || 'Report conversion failed.';
}
