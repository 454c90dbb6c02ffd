import { createHash, createHmac } from 'node:crypto';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { APPLICATION_NAME } from './application.js';

/** Where the user's data lives. Host and client find it without talking to each other. */
export function dataDirectory(): string {
  const chosen = process.env.RURAVO_DATA_DIR;
  return chosen ? resolve(chosen) : join(applicationData(), APPLICATION_NAME);
}

function applicationData(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  if (process.platform === 'win32') return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming');
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}

/** The address at which the application of this data directory listens. */
export function socketPath(directory: string): string {
  const name = `ruravo-${createHash('sha256').update(resolve(directory)).digest('hex').slice(0, 20)}`;
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`);
}

/** All addresses at which the application listens. Programs with another temporary folder find the second one, too. */
export const socketPaths = (directory: string): readonly string[] =>
  process.platform === 'win32'
    ? [socketPath(directory)]
    : [socketPath(directory), join(resolve(directory), 'endpoint.sock')];

/**
 * On Windows any account can take the address before the application does. There, whoever listens shows that it can read
 * this file of the data directory before it is told anything.
 */
export const endpointKeyPath = (directory: string): string => join(directory, 'endpoint-key');

/** What the application answers to `{"prove": question}`. */
export const endpointProof = (key: string, question: string): string =>
  createHmac('sha256', key).update(question).digest('hex');

export interface PiPaths {
  agentDir: string;
  workspace: string;
  authPath: string;
  modelsPath: string;
}
export function piPaths(directory: string): PiPaths {
  const agentDir = join(directory, 'pi', 'agent');
  return {
    agentDir,
    workspace: join(directory, 'pi', 'workspace'),
    authPath: join(agentDir, 'auth.json'),
    modelsPath: join(agentDir, 'models.json'),
  };
}
