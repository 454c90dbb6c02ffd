import { CodedError } from '../../kernel/errors.js';
import { type ProgramError, runProgram } from '../../kernel/run-program.js';
import type { Dialogs, PickOptions, Question, SaveOptions } from '../desktop.js';
import { kdialog } from './kdialog.js';
import { osascript } from './osascript.js';
import { powershell } from './powershell.js';
import { zenity } from './zenity.js';

/** How a program is started for a dialog, and what its end means. */
export interface DialogRun<Answer> {
  args: readonly string[];
  env?: Readonly<Record<string, string>>;
  read(output: string, exitCode: number, complaint?: string): Answer;
}

/** A program that shows dialogs. Texts reach it as whole arguments or values, never through a shell. */
export interface DialogProgram {
  program: string;
  /** Whether the program has ended for another reason than the user's answer. Not every one tells. */
  failed?(exitCode: number, complaint: string): boolean;
  /** What to change in the environment for another try when it has failed. */
  otherwise?: Readonly<Record<string, string>>;
  pick(options: PickOptions): DialogRun<string[]>;
  save(options: SaveOptions): DialogRun<string | null>;
  confirm(question: Question): DialogRun<boolean>;
  tell(title: string, text: string): DialogRun<void>;
}

const DAY_MS = 24 * 60 * 60 * 1_000;
/** The exit code for a dialog that somebody has ended by force: they have seen it, and chosen nothing. */
const FORCED = -1;

export class SystemDialogs implements Dialogs {
  constructor(
    private readonly display: boolean,
    private readonly say: (line: string) => void,
    private readonly programs = usualPrograms(),
  ) {}

  pick(options: PickOptions): Promise<string[] | undefined> {
    return this.#show((program) => program.pick(options));
  }

  save(options: SaveOptions): Promise<string | null | undefined> {
    return this.#show((program) => program.save(options));
  }

  confirm(question: Question, signal?: AbortSignal): Promise<boolean | undefined> {
    return this.#tryToShow((program) => program.confirm(question), signal);
  }

  async tell(title: string, text: string): Promise<void> {
    const shown = await this.#tryToShow((program) => ({ ...program.tell(title, text), read: () => true }));
    if (!shown) this.say(`${title}: ${text}`);
  }

  /** For what must not depend on a dialog, such as quitting. */
  async #tryToShow<Answer>(
    prepare: (program: DialogProgram) => DialogRun<Answer>,
    signal?: AbortSignal,
  ): Promise<Answer | undefined> {
    try {
      return await this.#show(prepare, signal);
    } catch (error) {
      if (!signal?.aborted) this.say((error as Error).message);
      return undefined;
    }
  }

  async #show<Answer>(
    prepare: (program: DialogProgram) => DialogRun<Answer>,
    signal?: AbortSignal,
    programs = this.programs,
    changes?: DialogProgram['otherwise'],
  ): Promise<Answer | undefined> {
    if (!this.display) return undefined;
    for (const candidate of programs) {
      const { args, env, read } = prepare(candidate);
      try {
        const limits = { timeoutMs: DAY_MS, maxBytes: 2 ** 20, signal };
        const whole = { ...process.env, ...env, ...changes };
        const { stdout } = await runProgram(candidate.program, { args, env: whole, ...limits });
        return read(stdout.toString('utf8'), 0);
      } catch (error) {
        const { code, output, exitCode, killer } = error as ProgramError;
        if (code === 'not-found') continue;
        if (code === 'exit' && (killer === 'SIGKILL' || killer === 'SIGTERM')) return read('', FORCED);
        if (code !== 'exit' || exitCode === null) throw error;
        const complaint = output.stderr.toString('utf8').trim();
        if (candidate.failed?.(exitCode, complaint)) {
          if (candidate.otherwise && !changes) return this.#show(prepare, signal, [candidate], candidate.otherwise);
          throw new CodedError('dialog-failed', `The system could not show a dialog. ${complaint}`.trim());
        }
        return read(output.stdout.toString('utf8'), exitCode, complaint);
      }
    }
    const detail = 'Dialogs need zenity or kdialog, and neither is installed. On Debian: sudo apt install zenity';
    throw new CodedError('no-dialog-program', detail);
  }
}

function usualPrograms(): readonly DialogProgram[] {
  if (process.platform === 'darwin') return [osascript];
  if (process.platform === 'win32') return [powershell];
  return process.env.XDG_CURRENT_DESKTOP?.includes('KDE') ? [kdialog, zenity] : [zenity, kdialog];
}
