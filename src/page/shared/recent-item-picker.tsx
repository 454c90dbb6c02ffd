import { ChevronDown } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { Button } from './kit/button.js';
import { TextField } from './kit/field.js';
import { Popover } from './kit/popover.js';
import { getUiLocale, useUiLocale } from './language/locale.js';
import { t } from './language/translate.js';
import { type RecentItem, RecentList, type RecentLoader } from './recent-list.js';
import { useStore } from './store.js';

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
      onKeyDown={moveFocus}
      trigger={
        <Button disabled={disabled}>
          {label}
          <ChevronDown aria-hidden className="size-4 in-data-[state=open]:rotate-180" strokeWidth={1.75} />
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
  const [selectError, setSelectError] = useState('');
  const error = selectError || loadError;
  const choose = async (item: RecentItem) => {
    setSelectError('');
    try {
      await onSelect(item);
      onChosen();
    } catch (cause) {
      setSelectError((cause as Error).message || 'Could not open item.');
    }
  };

  return (
    <div className="grid gap-2">
      <TextField
        aria-label={t('Search {v0}', { v0: label })}
        placeholder={t('Search…')}
        value={query}
        onChange={({ target }) => list.search(target.value)}
      />
      <ul aria-busy={isLoading} className="-mx-1 grid max-h-80 overflow-y-auto">
        {items.map((item) => (
          <li key={item.id}>
            <Item item={item} isCurrent={item.id === value} onChoose={() => void choose(item)} />
          </li>
        ))}
      </ul>
      {isLoading && (
        <p role="status" className="animate-late px-2 text-ink-3">
          {t('Loading…')}
        </p>
      )}
      {error && (
        <p role="alert" className="px-2 text-pretty wrap-anywhere text-bad-ink">
          {error}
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

function Item({ item, isCurrent, onChoose }: { item: RecentItem; isCurrent: boolean; onChoose: () => void }) {
  const { title, preview, at, status } = item;
  const time = at && new Date(at).toLocaleString(getUiLocale(), { dateStyle: 'medium', timeStyle: 'short' });
  return (
    <button
      type="button"
      data-item
      aria-current={isCurrent || undefined}
      onClick={onChoose}
      className="grid w-full rounded-md px-2 py-1.5 text-left -outline-offset-2 hover:bg-fill aria-current:bg-accent-soft"
    >
      <span className="truncate font-medium">{title}</span>
      <span className="truncate text-xs text-ink-3 tabular-nums">{[time, status].filter(Boolean).join(' · ')}</span>
      {preview && <span className="truncate text-xs text-ink-2">{preview}</span>}
    </button>
  );
}

/** The arrow keys go round among the items; from anywhere else they begin at one end. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-item]')];
  const at = items.indexOf(document.activeElement as HTMLElement);
  const next = at < 0 && step < 0 ? items.length - 1 : (at + step + items.length) % items.length;
  items[next]?.focus();
}
