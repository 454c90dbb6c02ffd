import { isAbsolute, join, resolve } from 'node:path';
import type { ConnectorSaveSchema } from '../../contracts/connections/drafts.js';
import { Refusal } from '../../contracts/operation.js';
import { canonicalPath, isInside } from '../../kernel/canonical-path.js';
import type { SettingsStore } from '../../settings/service.js';

/** Many disks take "Agents" for "agents". What cannot be looked at is compared as it is written. */
const folded = async (path: string): Promise<string> =>
  (await canonicalPath(path).catch(() => resolve(path))).toLowerCase();

/** Refuses a program that agents could change after the user has read what the connector does. */
export async function refuseAgentsPrograms(
  { definition }: Pick<ConnectorSaveSchema, 'definition'>,
  { workspace, configured }: ReturnType<SettingsStore['outputPlace']>,
): Promise<void> {
  if (definition.transport !== 'cli') return;
  const texts = [definition.executable ?? '', ...definition.operations.flatMap(({ argv = [] }) => argv)];
  const named = texts.map((text) => text.replace(/^[\w-]+=/, '')).filter(isAbsolute);
  const writable = [join(workspace, 'agents'), configured || join(workspace, 'output')];
  const [programs, folders] = await Promise.all([named, writable].map((paths) => Promise.all(paths.map(folded))));
  if (programs?.some((program) => folders?.some((folder) => isInside(folder, program)))) {
    throw new Refusal('INVALID_REQUEST', AGENTS_PROGRAM, ['definition']);
  }
}

const AGENTS_PROGRAM =
  'This program lies where Agents write, so it could be another one after its approval. The user first moves it out of the folders of Agents and outputs.';
