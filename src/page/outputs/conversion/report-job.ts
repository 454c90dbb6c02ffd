import type { OutputReportResult, ReportFormat } from '../../../contracts/outputs/conversion.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import type { Input } from '../../shared/operations.js';
import { Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';

const FIRST_LOOK_MS = 500;
const NEXT_LOOK_MS = 1_000;

interface State extends Acting {
  format: ReportFormat;
  /** Where the report is to go, and which version of the file it will be made from. */
  prepared: OutputReportResult | undefined;
  /** The last conversion, as the host has told of it. */
  job: OutputReportResult | undefined;
}

/** Converts one file into a report. What the host has begun goes on when nobody looks any longer. */
export class ReportJob extends Store<State> {
  #isOver = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly api: Bridge,
    private readonly path: string,
  ) {
    super({ busy: undefined, error: '', format: 'html', prepared: undefined, job: undefined });
  }

  start(): () => void {
    this.#isOver = false;
    void this.prepare('html');
    return () => {
      this.#isOver = true;
      clearTimeout(this.#timer);
    };
  }

  /** Another format needs another place. */
  async prepare(format: ReportFormat): Promise<void> {
    this.set({ format, prepared: undefined, error: '' });
    const answer = await this.#ask({ action: 'prepare', path: this.path, format, choose: false }).catch(toError);
    if (this.#isOver || this.state.format !== format) return;
    this.set(answer instanceof Error ? { error: answer.message } : { prepared: answer });
  }

  /** The user who chooses none keeps the one there is. */
  choosePlace(): Promise<void> {
    const { format } = this.state;
    return this.#act(async () => {
      const prepared = await this.#ask({ action: 'prepare', path: this.path, format, choose: true });
      if (prepared.destination) this.set({ prepared });
    });
  }

  convert(requirements: string): Promise<void> {
    const { format, prepared } = this.state;
    return this.#act(async () => {
      if (!prepared?.destination || !prepared.sha256) throw new Error('Choose a destination first.');
      const { destination, sha256 } = prepared;
      const id = crypto.randomUUID();
      const { path } = this;
      this.#take(await this.#ask({ action: 'start', id, path, format, requirements, destination, sha256 }));
    });
  }

  tell(action: 'cancel' | 'open' | 'reveal'): Promise<void> {
    const id = this.state.job?.id;
    return this.#act(async () => {
      if (id) this.#take(await this.#ask({ action, id }));
    });
  }

  #act(work: () => Promise<void>): Promise<void> {
    return act(this, 'working', work, t('Conversion failed.'));
  }

  #take(job: OutputReportResult): void {
    const wasRunning = this.state.job?.status === 'running';
    this.set({ job });
    if (job.status === 'running' && !wasRunning) this.#lookIn(FIRST_LOOK_MS);
  }

  #lookIn(ms: number): void {
    clearTimeout(this.#timer);
    if (!this.#isOver) this.#timer = setTimeout(() => void this.#look(), ms);
  }

  async #look(): Promise<void> {
    const id = this.state.job?.id;
    if (!id) return;
    const answer = await this.#ask({ action: 'status', id }).catch(toError);
    const { job } = this.state;
    if (this.#isOver || job?.id !== id || job.status !== 'running') return;
    this.set(
      answer instanceof Error
        ? { error: answer.message || t('Could not check conversion.') }
        : { job: answer, error: '' },
    );
    if (this.state.job?.status === 'running') this.#lookIn(NEXT_LOOK_MS);
  }

  #ask(input: Input<'output.report'>): Promise<OutputReportResult> {
    return ask(this.api, 'output.report', input);
  }
}

const toError = (failure: Error): Error => failure;
