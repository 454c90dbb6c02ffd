import { join } from 'node:path';
import type { AgentSessions, AgentStore } from '../../agents/service.js';
import type { ConnectedAccounts } from '../../connections/service.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { mergeConnectionSources } from '../../contracts/connections/connection-bindings.js';
import { isInside } from '../../kernel/canonical-path.js';
import { remembered } from '../../kernel/remembered.js';
import type { OutputStore } from '../../outputs/service.js';
import type { SettingsStore } from '../../settings/service.js';
import type { FileAccessAuthorizer } from './authorities.js';
import { type EarlierWork, workOf } from './earlier-work.js';

export interface FileAccessServices {
  readonly store: Pick<SettingsStore, 'workspace'>;
  readonly agents: Pick<AgentStore, 'get'>;
  readonly outputs: Pick<OutputStore, 'publishedFiles' | 'connectionSourcesForFiles'>;
  readonly accounts: Pick<ConnectedAccounts, 'guard'>;
  readonly earlierWork: EarlierWork;
  readonly sessions: Pick<AgentSessions, 'notesOfAccounts'>;
}

/** Agents read files of the selected workspace only. A run that reads what came from an account counts as having seen it. */
export function fileAccess(services: FileAccessServices): FileAccessAuthorizer {
  const { store, agents, outputs, accounts, earlierWork, sessions } = services;
  const notesOf = remembered(({ id }: AgentContext) => sessions.notesOfAccounts(id)); // a search asks about thousands of files
  return async (context, paths, { id, profile, workspaceDirectory: workspace }, namesOnly) => {
    if (context.ephemeral) return true;
    if (workspace === undefined || workspace !== store.workspace()) return false;
    const { directory, connectionSources = [] } = await agents.get(context.id);
    if (directory !== context.cwd) return false;

    const works = (await outputs.publishedFiles(paths, workspace)).map(workOf);
    const within = works.flatMap((work) => work.sources);
    const viewer = { id, profile, agentContext: context };
    const refusal = await (namesOnly
      ? earlierWork.refusalToHear(viewer, within)
      : earlierWork.refusalOf(viewer, works));
    if (refusal !== undefined) return false;
    const sources = async () => {
      const below = await outputs.connectionSourcesForFiles(paths, workspace);
      if (below.length > 0 && (await earlierWork.mayHear(viewer))) context.hasHeardOfAccounts = true; // by names alone
      const listed = earlierWork.seenInList(viewer, mergeConnectionSources(connectionSources, below));
      return namesOnly ? listed : mergeConnectionSources(listed, within);
    };
    await accounts.guard(context, sources, async () => {}, { freshAccess: false });
    const notes = paths.some((path) => isInside(directory, path)) && (await notesOf(context));
    if (notes) {
      const uploads = join(directory, 'work', 'uploads');
      const isOpen = (path: string) => isInside(uploads, path) || isInside(path, uploads); // on the way to them as well
      if (notes === 'data' && !paths.every(isOpen) && !(await earlierWork.mayHear(viewer))) return false;
      context.hasHeardOfAccounts = true;
    }
    return true;
  };
}
