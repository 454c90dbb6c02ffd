import { join, resolve } from 'node:path';
import { foldersOutside, runsPrograms } from '../../agents/service.js';
import type { AgentConfigurationSchema } from '../../contracts/agents/agent-configuration.js';
import { usedSkills } from '../../contracts/agents/resource-selection.js';
import { inFull, isInside } from '../../kernel/canonical-path.js';
import type { Asking } from './asking.js';

/** What of an agent's settings lets it run programs, or read files of the user. */
interface Settings extends Partial<Pick<AgentConfigurationSchema, 'bash' | 'coding' | 'inputs' | 'resourceSelection'>> {
  /** Programs that a file brings along. */
  readonly plugins?: readonly string[];
}

export interface Powers {
  /** A shell by its name, packages by their source, all else by its whole path. */
  readonly programs: readonly string[];
  readonly files: readonly string[];
  /** Whether it would run programs by skills of the library that it has not gone by before. */
  readonly hasNewSkills: boolean;
}

/** What an agent could run and read after the request, and can't now. */
export async function newPowersIn(asking: Asking): Promise<Powers> {
  const after = await settingsAfter(asking);
  if (!after) return { programs: [], files: [], hasNewSkills: false };
  const { agentId } = asking.input;
  const before = typeof agentId === 'string' ? await asking.services.agents.get(agentId) : undefined;
  const directory = before?.directory ?? join(asking.run.workspaceDirectory ?? '/', 'agents', 'new');
  const pathsOf = (inputs: readonly string[] = []) => [...foldersOutside(directory, inputs), ...inputs.map(inFull)];
  const known = before ? [...programsOf(before), ...pathsOf(before.inputs)] : [];
  const isNew = (power: string) => !known.includes(power);
  const packages = await packagesIn(asking, after, before?.resourceSelection?.plugins);
  const programs = [...programsOf(after).filter(isNew), ...packages];
  const ran = before && runsPrograms(before) ? skillsOf(before) : undefined;
  const runs = !!ran || programs.length > 0;
  const skills = runs ? skillsOf(after.resourceSelection ? after : (before ?? {})) : [];
  // An agent is told each path as it was written, and one that leads nowhere can be an order to run something.
  const files = runs ? [...new Set(pathsOf(after.inputs))] : foldersOutside(directory, after.inputs ?? []);
  return {
    programs,
    files: files.filter((file) => isNew(file) && !isChosen(asking, file)),
    hasNewSkills: skills.some((version) => !ran?.includes(version)),
  };
}

const skillsOf = ({ resourceSelection }: Settings): string[] =>
  resourceSelection ? usedSkills(resourceSelection).map(({ version }) => version) : [];

/** The packages that the agent would use anew and that the user has installed. Those of the application need no trust. */
async function packagesIn({ services }: Asking, { resourceSelection }: Settings, known: readonly string[] = []) {
  const chosen = resourceSelection?.plugins.filter((id) => !known.includes(id)) ?? [];
  const installed = chosen.length > 0 ? await services.plugins.inventory() : [];
  return installed.filter(({ id, isShipped }) => !isShipped && chosen.includes(id)).map(({ source }) => source);
}

/** Whether the user has picked the file or folder in the window, for the agent that asks. */
const isChosen = ({ context: { cwd = '/', inputs = [], uploadedFiles = [] } }: Asking, file: string): boolean =>
  foldersOutside(cwd, inputs).some((folder) => isInside(folder, file)) ||
  uploadedFiles.some((upload) => resolve(cwd, upload) === file);

/** What the request says of an agent, or what the version has that it would bring back. */
async function settingsAfter(asking: Asking): Promise<Settings | undefined> {
  const { contract, input, services } = asking;
  const asked = contract?.input.safeParse(input);
  if (!asked?.success || !asking.isMutation) return undefined; // nothing comes of it
  if (contract?.replacesAgent) {
    const isRollback = asking.operation === 'agents.improvements.rollback';
    return services.improvements.settingsAfter(asked.data as { agentId: string }, isRollback);
  }
  const { patch, review } = asked.data as { readonly patch?: Settings; readonly review?: Settings };
  return patch ?? review ?? (asked.data as Settings);
}

/** A shell, the project in which an agent runs whatever it likes, and what it loads there. */
function programsOf({ bash, coding, plugins = [] }: Settings): string[] {
  const shell = bash ? ['Bash'] : [];
  if (!coding) return [...shell, ...plugins];
  const { projectDirectory: project, packages, skills, extensions } = coding;
  const sources = [...packages, ...skills, ...extensions];
  return [
    ...shell,
    ...plugins,
    resolve(project),
    ...sources.map((source) => (/^(?:npm|git):/.test(source) ? source : resolve(project, source))),
  ];
}
