import { ChevronDown } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Button } from './kit/button.js';
import { List } from './kit/list.js';
import { oneStop } from './kit/one-stop.js';
import { PathText } from './kit/path-text.js';
import { Popover } from './kit/popover.js';
import { SearchField } from './kit/search-field.js';
import { useUiLocale } from './language/locale.js';
import { phrase, t } from './language/translate.js';
import { localTime } from './local-time.js';
import { type RecentItem, RecentList, type RecentLoader } from './recent-list.js';
import { useStore } from './store.js';
import { useAct } from './use-act.js';

interface Props {
  label: string;
  /** The id of the item that is open now. */
  value?: string | null | undefined;
  load: RecentLoader;
  /** The list stays open with the reason when it rejects. */
  onSelect: (item: RecentItem) => Promise<void> | void;
  disabled?: boolean;
  /** When it changes, the list begins anew. */
  loadKey?: unknown;
  footer?: ReactNode;
}

/** A button that opens a short list of what was used last, with a search. */
export function RecentItemPicker({ label, load, disabled, loadKey, ...rest }: Props) {
  useUiLocale();
  const [open, setOpen] = useState(false);
  const [list] = useState(() => new RecentList(load));
  const wasLoadedAs = useRef(loadKey);
  useEffect(() => {
    list.load = load;
  });
  useEffect(() => {
    if (wasLoadedAs.current !== loadKey) list.set({ items: [] });
    wasLoadedAs.current = loadKey;
    if (!open) return;
    list.open();
    return () => list.close();
  }, [list, open, loadKey]);

  return (
    <Popover
      label={label}
      open={open}
      onOpenChange={setOpen}
      trigger={
        <Button disabled={disabled}>
          {label}
          <ChevronDown aria-hidden className="size-4 in-aria-expanded:rotate-180" strokeWidth={1.75} />
        </Button>
      }
    >
      <Content {...rest} list={list} label={label} onChosen={() => setOpen(false)} />
    </Popover>
  );
}

interface ContentProps extends Pick<Props, 'label' | 'value' | 'onSelect' | 'footer'> {
  list: RecentList;
  onChosen: () => void;
}

function Content({ list, label, value, onSelect, footer, onChosen }: ContentProps) {
  const { query, items, nextOffset, isLoading, error: loadError } = useStore(list, (state) => state);
  const { error: selectError, act } = useAct();
  const error = selectError || loadError;
  const choose = (item: RecentItem) =>
    act(
      'opening',
      async () => {
        await onSelect(item);
        onChosen();
      },
      phrase('Could not open item.'),
    );

  return (
    <div ref={oneStop} className="grid gap-2">
      <SearchField label={t('Search {v0}', { v0: label })} value={query} onChange={(text) => list.search(text)} />
      <div aria-busy={isLoading} className="-mx-1 grid max-h-80">
        <List label={label} items={items} keyOf={idOf} current={value} onChoose={choose}>
          {(item) => <Item {...item} />}
        </List>
      </div>
      {isLoading && (
        <p role="status" className="animate-late px-2 text-ink-3">
          {t('Loading…')}
        </p>
      )}
      {error && (
        <p role="alert" className="px-2 text-pretty wrap-anywhere text-bad-ink">
          {t(error)}
        </p>
      )}
      {!isLoading && !error && !items.length && <p className="px-2 text-ink-3">{t('No matches')}</p>}
      <div className="flex justify-between empty:hidden">
        {footer}
        {nextOffset !== null && (
          <Button disabled={isLoading} onClick={() => list.more()}>
            {t('More')}
          </Button>
        )}
      </div>
    </div>
  );
}

const idOf = ({ id }: RecentItem) => id;

function Item({ title, isPath, preview, at, status }: RecentItem) {
  const time = at && localTime(at);
  const line = [time, status && t(status)].filter(Boolean).join(' · ');
  return (
    <>
      <span className="truncate font-medium">{isPath ? <PathText path={title} /> : title}</span>
      <span className="truncate text-xs text-ink-3 tabular-nums">{line}</span>
      {preview && <span className="truncate text-xs text-ink-2">{preview}</span>}
    </>
  );
}
