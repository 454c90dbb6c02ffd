import { Refusal } from '../../contracts/operation.js';
import { eitherSignal } from '../../kernel/deadline.js';
import { cutText } from '../../kernel/text.js';
import type { VopraInput, VopraReply } from '../outside-adapters.js';
import { RetainedOutputs } from './retained-outputs.js';
import type { Torvek } from './torvek.js';

const torvekFamilies = [
  ...['device', 'syslog', 'logs', 'topology', 'firmware', 'config', 'snmp'],
  ...['beep', 'reset', 'restart', 'mtderase', 'mderase', 'task', 'output'],
];
const carriesSecret = /^--?(password|community|auth-key|priv-key)(=|$)/i;

const LIMITS = { timeoutMs: 20_000, maxBytes: 512 * 1_024 };
const PREVIEW = { units: 400 };
const MAX_ACTIVE = 4;

/** The commands that agents and the command line give to the device tool. */
export class VopraCommands {
  readonly #active = new Set<AbortController>();
  #outputs = new RetainedOutputs();

  constructor(private readonly torvek: Torvek) {}

  help({ path }: VopraInput<'vopra.cli.help'>, signal?: AbortSignal): Promise<VopraReply<'vopra.cli.help'>> {
    return this.#run([...path, '--help'], signal);
  }

  async run({ args }: VopraInput<'vopra.cli.run'>, signal?: AbortSignal): Promise<VopraReply<'vopra.cli.run'>> {
    const refuse = (detail: string) => {
      throw new Refusal('INVALID_REQUEST', detail, ['args']);
    };
    if (!torvekFamilies.includes(args[0] ?? '')) refuse(`The first argument is one of ${torvekFamilies.join(', ')}.`);
    if (args.some((arg) => carriesSecret.test(arg))) refuse('Credentials never go into the arguments.');
    return this.#run(args, signal);
  }

  output(page: VopraInput<'vopra.cli.output'>): VopraReply<'vopra.cli.output'> {
    return this.#outputs.page(page);
  }

  /** Nobody is shown any more what commands have written so far. */
  forget(): void {
    this.#outputs = new RetainedOutputs();
  }

  stop(): void {
    for (const running of this.#active) running.abort();
  }

  async #run(args: readonly string[], caller: AbortSignal | undefined): Promise<VopraReply<'vopra.cli.run'>> {
    if (this.#active.size >= MAX_ACTIVE) {
      const detail = `${MAX_ACTIVE} VOPRA commands are running, so this one was not started. Send it with a new key when one has ended.`;
      throw new Refusal('INVALID_REQUEST', detail);
    }
    const running = new AbortController();
    this.#active.add(running);
    const outputs = this.#outputs; // if all are forgotten meanwhile, this one is too
    const signal = eitherSignal(running.signal, caller);
    try {
      const end = await this.torvek.run(args, { ...LIMITS, signal });
      const [stdout, stderr] = [end.stdout.toString(), end.stderr.toString()];
      const previews = { stdout: cutText(stdout, PREVIEW), stderr: cutText(stderr, PREVIEW) };
      return {
        resultId: outputs.keep(end),
        status: end.status,
        exitCode: end.exitCode,
        signal: end.signal,
        ...previews,
        stdoutBytes: end.stdout.length,
        stderrBytes: end.stderr.length,
        stdoutComplete: previews.stdout === stdout,
        stderrComplete: previews.stderr === stderr,
        truncated: end.status === 'output-limit',
      };
    } finally {
      this.#active.delete(running);
    }
  }
}
