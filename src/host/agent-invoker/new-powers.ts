import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { foldersOutside } from '../../agents/service.js';
import type { AgentConfigurationSchema } from '../../contracts/agents/agent-configuration.js';
import { speakOf } from '../../contracts/executions/users-words.js';
import { canonicalPath, isInside } from '../../kernel/canonical-path.js';
import type { Asking } from './asking.js';
import { wishesOfUser, wordsOfUser } from './said.js';

/** What of an agent's settings lets it run programs, or read files of the user. */
interface Settings extends Partial<Pick<AgentConfigurationSchema, 'bash' | 'coding' | 'inputs'>> {
  /** Programs that a file brings along. */
  readonly plugins?: readonly string[];
}

/**
 * Why an agent must not become what the request makes of it; undefined when it may. Whoever asks can have been misled by what
 * it has read, so an agent gets programs, files and folders by the user's own word alone.
 */
export async function refusalOfPowers(asking: Asking): Promise<string | undefined> {
  const after = await settingsAfter(asking);
  if (!after) return undefined;
  const { agentId, path } = asking.input;
  const before = typeof agentId === 'string' ? await asking.services.agents.get(agentId) : undefined;
  if ((after.bash && !before?.bash) || after.plugins?.length) return SWITCHED_ON;

  const directory = before?.directory ?? join(asking.run.workspaceDirectory ?? '/', 'agents', 'new');
  const known = before ? [...programsOf(before), ...foldersOutside(directory, before.inputs)] : [];
  const isNew = (power: string) => !known.includes(power);
  const [written, wished] = await Promise.all([wordsOfUser(asking), wishesOfUser(asking)]);
  const bundle = asking.operation === 'agents.import' ? [String(path)] : [];
  const files = [...foldersOutside(directory, after.inputs ?? []), ...bundle];
  const unnamed = [
    ...(await unlessNamed(programsOf(after).filter(isNew), (program) =>
      isWritten(isAbsolute(program) ? wished : written, program),
    )),
    ...(await unlessNamed(files.filter(isNew), async (file) => isChosen(asking, file) || isFolderNamed(wished, file))),
  ];
  return unnamed.length > 0 ? `${UNNAMED} ${unnamed.join(', ')}` : undefined;
}

/** Whether the user has picked the file or folder in the window, for the agent that asks. */
const isChosen = ({ context: { cwd = '/', inputs = [], uploadedFiles = [] } }: Asking, file: string): boolean =>
  [...foldersOutside(cwd, inputs), ...uploadedFiles.map((upload) => resolve(cwd, upload))].some((chosen) =>
    isInside(chosen, file),
  );

async function unlessNamed(powers: readonly string[], isNamed: (power: string) => Promise<boolean>): Promise<string[]> {
  const named = await Promise.all(powers.map(isNamed));
  return powers.filter((_, index) => !named[index]);
}

const SWITCHED_ON =
  'Leave Bash off, and plug-ins that a file brings along. The user switches them on in Agent Settings: say what for.';
const UNNAMED =
  'The user has to want each of these. End with a short question that names it as it stands here, and repeat this request after a "yes"; a package has to be written by the user. All of it can be set in Agent Settings, too:';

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

/** The project in which an agent runs whatever it likes, and what it loads there. */
function programsOf({ coding }: Settings): string[] {
  if (!coding) return [];
  const { projectDirectory: project, packages, skills, extensions } = coding;
  const sources = [...packages, ...skills, ...extensions];
  return [
    resolve(project),
    ...sources.map((source) => (/^(?:npm|git):/.test(source) ? source : resolve(project, source))),
  ];
}

/** A package is named by its whole source: there is one for every word, "agent" included. */
async function isWritten(words: string, power: string): Promise<boolean> {
  if (!isAbsolute(power)) return speakOf(words, power.replace(/^npm:(?=@)|^git:(?:https:\/\/)?|\.git$/g, ''));
  for (let folder = resolve(power); dirname(folder) !== folder; folder = dirname(folder)) {
    if (!spellingsOf(folder).some((spelling) => speakOf(words, spelling))) continue;
    return isInside(await canonicalPath(folder), await canonicalPath(power)); // a link in it can lead anywhere
  }
  return false;
}

const spellingsOf = (path: string): string[] =>
  isInside(homedir(), path) ? [path, `~${path.slice(homedir().length)}`] : [path];

/** People call the folders that the system has made for them by their names, such as "Documents". */
export const isFolderNamed = async (words: string, path: string): Promise<boolean> =>
  (dirname(path) === homedir() && /^\p{Lu}/u.test(basename(path)) && words.includes(basename(path))) ||
  isWritten(words, path);
