import { Archive, CircleDashed, type LucideIcon, Star, TriangleAlert, Users } from 'lucide-react';
import { type AgentGroupSchema, builtInAgentGroups } from '../../../contracts/agents/organization.js';
import { phrase } from '../../shared/language/translate.js';
import type { ViewKey } from './library-view.js';

/** Stands for a group without an icon of its own. */
export const FOLDER = 'lucide:folder-open';

interface View {
  id: ViewKey;
  label: string;
  icon: LucideIcon;
}

/** Above the groups, the first one being where the user begins. */
export const mainViews: readonly View[] = [
  { id: 'all', label: phrase('All Agents'), icon: Users },
  { id: 'favorites', label: phrase('Favorites'), icon: Star },
  { id: 'attention', label: phrase('Needs setup'), icon: TriangleAlert },
];
export const ungrouped: View = { id: 'ungrouped', label: phrase('Ungrouped'), icon: CircleDashed };
export const archived: View = { id: 'archived', label: phrase('Archived'), icon: Archive };

/** Names of groups are the user's own, and are never translated. */
export function viewName(view: ViewKey, groups: readonly AgentGroupSchema[] = []): string {
  if (view.startsWith('group:')) return groups.find(({ id }) => view === `group:${id}`)?.name ?? 'Group';
  const known = [...mainViews, ungrouped, archived].find(({ id }) => id === view)?.label;
  return known ?? builtInAgentGroups.find(({ id }) => id === view)?.name ?? '';
}
