import { Star } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import type { Parts } from '../../shared/parts.js';
import { AgentShortcut } from './agent-shortcut.js';

/** One favourite agent at hand below every tab. */
export function FavoritesShortcut(props: Parts['FavoritesShortcut']) {
  useUiLocale();
  const { selected, loading, directoryError } = props;
  const [isOpen, setOpen] = useState(false);
  /** By agent: what is being written to it here. */
  const [drafts, setDrafts] = useState<ReadonlyMap<string, string>>(new Map());
  return (
    <section aria-label={t('Favorite Agents')} className="flex flex-col-reverse border-t border-line bg-canvas">
      {selected ? (
        <AgentShortcut
          {...props}
          agent={selected}
          isOpen={isOpen}
          setOpen={setOpen}
          draft={drafts.get(selected.id) ?? ''}
          changeDraft={(change) =>
            setDrafts((last) => new Map(last).set(selected.id, change(last.get(selected.id) ?? '')))
          }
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
