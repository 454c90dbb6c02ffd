import { join, resolve } from 'node:path';
import { PI_VERSION } from '@ulmira/pi-runtime';

/** What the host has told the worker about its place, fixed at its start. */
export interface WorkerEnvironment {
  /** The folder in which the model runtime keeps its files. */
  readonly agentDir: string;
  /** Holds `agentDir`, as all that the application keeps for itself. */
  readonly dataDirectory: string;
  readonly modelsPath: string;
  readonly authPath: string;
  readonly modelsStorePath: string | undefined;
  /** Where runs work that belong to no agent, until one names another folder. */
  readonly workspace: string;
  readonly runtimeVersion: string;
}

export function readEnvironment(variables: Readonly<Record<string, string | undefined>>): WorkerEnvironment {
  const agentDir = variables.RURAVO_PI_AGENT_DIR || process.cwd();
  return {
    agentDir,
    dataDirectory: resolve(agentDir, '../..'),
    modelsPath: join(agentDir, 'models.json'),
    authPath: variables.RURAVO_PI_AUTH_PATH || join(agentDir, 'auth.json'),
    modelsStorePath: variables.RURAVO_PI_MODELS_STORE || undefined,
    workspace: variables.RURAVO_PI_WORKSPACE || process.cwd(),
    runtimeVersion: variables.RURAVO_PI_RUNTIME_VERSION || PI_VERSION,
  };
}
