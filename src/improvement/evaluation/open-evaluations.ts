import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { AgentResources } from '../../agents/service.js';
import { piPaths } from '../../contracts/paths.js';
import { isMissing } from '../../kernel/errors.js';
import { sha256 } from '../../kernel/json.js';
import { programFile } from '../../kernel/program-file.js';
import type { Ground, Opened } from '../../kernel/roster.js';
import type { Providers } from '../../models/service.js';
import type { SettingsStore } from '../../settings/service.js';
import { attemptRunner } from './attempt.js';
import type { OpenCopy } from './copy.js';
import { CopyFolders } from './copy-folders.js';
import { Evaluations } from './evaluations.js';

export interface Evaluating {
  /** Agents that are put to the test, and what came of it. */
  readonly evaluations: Evaluations;
}

export interface EvaluationGround {
  readonly version: string;
  readonly store: SettingsStore;
  readonly resources: AgentResources;
  readonly catalog: Providers['catalog'];
  readonly runtimeUpdates: Providers['runtimeUpdates'];
  readonly openCopy: OpenCopy;
}

export function openEvaluations(
  { directory, roster }: Ground,
  { version, store, resources, catalog, runtimeUpdates, openCopy }: EvaluationGround,
): Opened<Evaluating> {
  const folders = new CopyFolders(directory);
  void folders.clear(); // nobody waits for it but the first copy
  const { modelsPath } = piPaths(directory);
  const evaluations = new Evaluations({
    store,
    resources,
    catalog,
    modelsHash: async () => sha256(await readFile(modelsPath).catch(emptyWhenMissing)),
    applicationVersion: `${version}/pi-${runtimeUpdates.executionVersion()}/${codeVersion()}/evaluation-v1`,
    runAttempt: attemptRunner(openCopy, folders),
  });
  return {
    evaluations: roster.add('evaluations', evaluations, {
      close: (evaluations) => evaluations.close(),
      holdsWorkspace: (evaluations) => evaluations.isBusy(),
      isAtWork: (evaluations) => evaluations.isBusy(),
    }),
  };
}

/** The build leaves it beside the programs. What runs from its sources has none. */
function codeVersion(): string {
  try {
    return readFileSync(programFile('code-version', import.meta.url), 'utf8');
  } catch (error) {
    return emptyWhenMissing(error) || 'development';
  }
}

function emptyWhenMissing(error: unknown): string {
  if (isMissing(error)) return '';
  throw error;
}
