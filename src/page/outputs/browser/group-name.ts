import { REMOVED_OUTPUT_GROUP } from '../../../contracts/outputs/output-listing.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { agentName, shortId } from '../../shared/avatar/agent-texts.js';
import { t } from '../../shared/language/translate.js';
import type { Group } from './read-listing.js';

/** What the user calls a group of files. */
export function groupName(agents: readonly AgentDirectoryRow[], group: Group): string {
  if (group === REMOVED_OUTPUT_GROUP) return t('Removed agents');
  if (group === null) return t('Other files');
  const agent = agents.find(({ id }) => id === group);
  if (!agent) return `Removed agent · ${shortId(group)}`;
  return agentName(agent);
}
