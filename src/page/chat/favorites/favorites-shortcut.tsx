/*
 * Keeps the state of the shortcut: whether it is open, and one draft for each agent. With an agent
 * selected it hands these down; without one it shows the directory's error, the loading notice or
 * a hint on how to star an agent. Drafts are recalled once when this is first drawn and remembered
 * after each change.
 */
import { Star } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import type { Parts } from '../../shared/parts.js';
import { recall, remember } from '../../shared/remember.js';
import { useSettings, workspaceOf } from '../../shared/workspace.js';
import { AgentShortcut } from './agent-shortcut.js';

/** One favourite agent at hand below every tab. */
export function FavoritesShortcut(props: Parts['FavoritesShortcut']) {
  useUiLocale();
  const { selected, loading, directoryError } = props;
  const [isOpen, setOpen] = useState(false);
  // Names the workspace, so that drafts from different workspaces do not mix.
  const key = `quick-messages:${workspaceOf(useSettings()) ?? ''}`;
  /** By agent: what is being written to it here. */
  const [drafts, setDrafts] = useState<ReadonlyMap<string, string>>(() => new Map(recall<[string, string][]>(key)));
  // With no draft left, undefined is remembered in place of an empty list.
  useEffect(() => remember(key, drafts.size ? [...drafts] : undefined), [key, drafts]);
  return (
    <section aria-label={t('Favorite Agents')} className="flex flex-col-reverse border-t border-line bg-canvas">
      {selected ? (
        <AgentShortcut
          {...props}
          agent={selected}
          isOpen={isOpen}
          setOpen={setOpen}
          draft={drafts.get(selected.id) ?? ''}
          changeDraft={(change) => setDrafts((last) => withDraft(last, selected.id, change))}
        />
      ) : (
        <>
          <div className="flex h-8 items-center px-2">
            <Button icon={Star} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
              {t('Favorite Agents')}
            </Button>
          </div>
          {isOpen && (
            <p role={directoryError ? 'alert' : 'status'} className="px-4 pt-2 text-ink-2">
              {directoryError || (loading ? t('Loading…') : t('Star an Agent in the Agents list to use it here.'))}
            </p>
          )}
        </>
      )}
    </section>
  );
}

function withDraft(drafts: ReadonlyMap<string, string>, agentId: string, change: (draft: string) => string) {
  // Changed in a copy, since React skips drawing when it gets the same map again.
  const next = new Map(drafts);
  const draft = change(drafts.get(agentId) ?? '');
  // An emptied draft leaves the map: clearing the only one brings its size to 0. An agent without
  // an entry reads as an empty text.
  if (draft) next.set(agentId, draft);
  else next.delete(agentId);
  return next;
}
