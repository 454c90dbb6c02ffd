import { killGroup, startGroup } from '../../kernel/process-group.js';
import type { WorkerHandle } from './worker-handle.js';

export interface WorkerForkOptions {
  /** The worker's program. */
  readonly entry: string;
  /** The folder in which the model runtime keeps its files. */
  readonly agentDir: string;
  /** Where runs work that belong to no agent. */
  readonly workspace: string;
  /** Keys of model providers by variable. They are read at every start, so a new worker has those saved since. */
  readonly credentials: Readonly<Record<string, string | undefined>>;
  /** The installed version of the model runtime; without it, the one that comes with the application. */
  readonly runtimeRoot?: string;
  readonly runtimeVersion?: string;
  readonly authPath?: string;
  readonly modelsStorePath?: string;
  readonly env?: Readonly<Record<string, string | undefined>>;
}

/** All that a worker sees of the host's own environment. */
const passedOn = [
  ...['SystemRoot', 'ComSpec', 'PATHEXT', 'TEMP', 'TMP'], // without these, programs of Windows find neither names nor others
  ...['USERPROFILE', 'APPDATA', 'LOCALAPPDATA'],
  'ProgramFiles', // where Git Bash is looked for
  'ProgramFiles(x86)',
  ...['NODE_EXTRA_CA_CERTS', 'NODE_USE_SYSTEM_CA'], // where a company inspects secure connections
  'PATH',
  'HOME',
  'TMPDIR',
  'LANG',
  'TZ', // agents are told the time zone of the user
  'HTTP_PROXY',
  'HTTPS_PROXY',
  'NO_PROXY',
  'http_proxy',
  'https_proxy',
  'no_proxy',
];

/** Gives a function that starts one worker at each call. */
export function createPiWorkerFork(options: WorkerForkOptions): () => WorkerHandle {
  const { entry, agentDir, workspace, credentials, env = process.env } = options;
  const fixed = Object.fromEntries(
    Object.entries({
      RURAVO_PI_AGENT_DIR: agentDir,
      PI_CODING_AGENT_DIR: agentDir, // extensions keep their settings there
      RURAVO_PI_WORKSPACE: workspace,
      ...Object.fromEntries(passedOn.map((name) => [name, env[name]])),
      RURAVO_PI_RUNTIME_ROOT: options.runtimeRoot,
      RURAVO_PI_RUNTIME_VERSION: options.runtimeVersion,
      RURAVO_PI_AUTH_PATH: options.authPath,
      RURAVO_PI_MODELS_STORE: options.modelsStorePath,
    }).filter(([, value]) => value),
  );
  return () => {
    const worker = startWorker(entry, fixed);
    worker.send({ type: 'credentials', keys: credentials });
    return worker;
  };
}

function startWorker(entry: string, env: Readonly<Record<string, string | undefined>>): WorkerHandle {
  const child = startGroup(process.execPath, ['--title=ruravo-agent', entry], { env, messages: true });
  child.stdout.resume();
  child.stderr.on('data', (chunk: Buffer) => process.stderr.write(chunk));
  child.on('error', (error) => console.error('A worker process failed:', error));
  child.once('disconnect', () => killGroup(child)); // it ends by itself then, unless it hangs
  return {
    send(request) {
      if (!child.connected) throw new Error('The worker has closed its channel.');
      child.send(request, () => {}); // a message that does not arrive is followed by the exit
    },
    onEvent: (listener) => void child.on('message', listener),
    // The process can be gone before its last messages have been read; "close" comes after both.
    onExit: (listener) => void child.once('close', () => listener()),
    kill: () => killGroup(child),
  };
}
