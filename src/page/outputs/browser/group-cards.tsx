import { Bot, Files } from 'lucide-react';
import { type OutputEntrySchema, REMOVED_OUTPUT_GROUP } from '../../../contracts/outputs/output-listing.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { shortId } from '../../shared/avatar/agent-texts.js';
import { Empty } from '../../shared/kit/empty.js';
import { Skeleton } from '../../shared/kit/skeleton.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { useFact } from '../../shared/workspace.js';
import { groupName } from './group-name.js';
import type { OutputView } from './output-view.js';
import type { Group } from './read-listing.js';

/** One card for each agent that has published files, and one for all others. */
export function GroupCards({ view }: { view: OutputView }) {
  const agents = useFact((state) => state.agents);
  const isComplete = useStore(view, (state) => state.isComplete);
  const error = useStore(view, (state) => state.error);
  const hasOthers = useStore(view, ({ entries }) => entries.some(isOfNobody));
  const all = useStore(view, (state) => state.groups);
  const groups = all.filter((group) => group !== null || hasOthers || (error && !isComplete));
  if (groups.length === 0) {
    if (error) return null;
    if (!isComplete) return <Skeleton label={t('Loading output…')} rows={4} rowClass="h-13" />;
    return <Empty icon={Files} title={t('No files yet.')} hint={t('What agents publish is collected here.')} />;
  }
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(280px,100%),1fr))] gap-3 overflow-y-auto pb-6">
      {groups.map((group) => (
        <li key={group ?? ''}>
          <button
            type="button"
            onClick={() => view.openGroup(group)}
            className="flex min-h-16 w-full items-center gap-3 rounded-lg border border-line bg-raised px-3 py-2 text-left hover:bg-fill"
          >
            <Bot aria-hidden className="size-5 shrink-0 text-ink-3" strokeWidth={1.75} />
            <span className="min-w-0">
              <span className="block truncate font-semibold">{groupName(agents, group)}</span>
              <span className="block text-xs text-pretty text-ink-3">{aboutGroup(agents, group)}</span>
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
}

/** The host always names the group of these files. */
const isOfNobody = ({ path, attribution }: OutputEntrySchema): boolean =>
  !path.startsWith('removed/') && !attribution?.agentId;

function aboutGroup(agents: readonly AgentDirectoryRow[], group: Group): string {
  if (group === REMOVED_OUTPUT_GROUP) return t('Retained files from removed agents');
  if (group === null) return t('Files without a verified agent attribution');
  const isSystem = agents.some(({ id, ownership }) => id === group && ownership === 'system');
  return isSystem ? t('View files') : t('View files · {v0}', { v0: shortId(group) });
}
