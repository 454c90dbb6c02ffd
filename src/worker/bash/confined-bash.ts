import {
  createBashToolDefinition,
  defineTool,
  type ExecOptions,
  type ExecResult,
  processOperations,
  type Tool,
} from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { BASH, bashAvailability, SANDBOX } from '../../formats/bash-availability.js';
import { bashPolicy } from './bash-policy.js';
import { OutputBudget } from './output-budget.js';
import { withSetupGuidance } from './setup-guidance.js';

const MAX_COMMAND_BYTES = 8192;
const MAX_SECONDS = 300;
const CANCELLED = 'Bash cancelled.';

class BashTimeoutError extends Error {
  constructor(readonly seconds: number) {
    super(`Command timed out after ${seconds} seconds and was stopped because it exceeded its execution time limit.`);
  }
}

/** The system's part in a confined command. */
export interface Sandbox {
  readonly program: string;
  readonly availability: typeof bashAvailability;
}
const ofThisComputer: Sandbox = { program: SANDBOX, availability: bashAvailability };

/** Bash, as far as the system can keep it in the agent's own folder. */
export function createConfinedBashTool(
  context: AgentContext,
  dataDirectory: string,
  mayOpenAny: () => Promise<boolean>,
  sandbox = ofThisComputer,
): Tool {
  const exec = (command: string, _cwd: string, options: ExecOptions) =>
    run(command, options, { context, dataDirectory, mayOpenAny, sandbox });
  const bash = createBashToolDefinition(context.cwd, { operations: { exec } });
  return defineTool({
    ...bash,
    description:
      "Run Bash in this Agent's directory when enabled. Writes are confined to its working tree; selected inputs are read-only, .ruravo metadata and other Agents are protected. Application operations use voprascli. Credentials and login shell configuration are not inherited. Commands default to 300 seconds (5 minutes), with a maximum of 300 seconds and bounded output; background jobs are stopped with the call.",
    promptGuidelines: [
      'When Bash provides Runtime setup guidance, explain it to the user in their language: name the reported command/path, distinguish missing command/PATH from permission errors, state the unfinished step, and request the specific setup needed before retrying. Do not hide the failure behind a generic error, infer that the whole task failed, install automatically, or claim success without verifying the retry.',
      'If Bash reports BASH_TIMEOUT, clearly tell the user the command exceeded its execution time limit and was stopped; include the reported duration. Do not describe it as a script error or successful completion.',
    ],
    async execute(...call) {
      try {
        return withSetupGuidance(await bash.execute(...call));
      } catch (error) {
        if (!(error instanceof BashTimeoutError)) throw error;
        const details = { error: { code: 'BASH_TIMEOUT', timeoutSeconds: error.seconds } };
        return { content: [{ type: 'text', text: error.message }], details, isError: true };
      }
    },
  });
}

interface Confined {
  readonly context: AgentContext;
  readonly dataDirectory: string;
  readonly mayOpenAny: () => Promise<boolean>;
  readonly sandbox: Sandbox;
}

async function run(
  command: string,
  { signal, timeout = MAX_SECONDS, onData }: ExecOptions,
  { context, dataDirectory, mayOpenAny, sandbox }: Confined,
): Promise<ExecResult> {
  if (Buffer.byteLength(command) > MAX_COMMAND_BYTES) throw new Error('Bash commands are limited to 8192 bytes.');
  if (!context.bash) throw new Error('Bash is not enabled for this Agent.');
  const { available, reason } = await sandbox.availability();
  if (!available) throw new Error(reason ?? undefined);
  const { profile, cwd, env } = await bashPolicy(context, dataDirectory, mayOpenAny);
  if (signal?.aborted) throw new Error(CANCELLED);

  const shell = (text: string) =>
    [sandbox.program, ['-p', profile, BASH, '--noprofile', '--norc', '-c', text]] as const;
  const seconds = Math.min(Math.max(timeout, 1), MAX_SECONDS);
  const budget = new OutputBudget((piece) => onData(piece, 'stdout'));
  const { exitCode, timedOutAfter } = await processOperations(env, shell)
    .exec(command, cwd, { signal, timeout: seconds, onData: budget.add })
    .catch((error) => {
      throw signal?.aborted ? new Error(CANCELLED) : error;
    });
  if (timedOutAfter !== undefined) throw new BashTimeoutError(timedOutAfter);
  return { exitCode };
}
