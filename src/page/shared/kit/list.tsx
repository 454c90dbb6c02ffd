import { type ReactNode, useMemo } from 'react';
import { oneStop } from './one-stop.js';
import { useRowsInView } from './use-rows-in-view.js';

interface Props<Item> {
  label: string;
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** The key of the item that is open now. */
  current?: string | null | undefined;
  onChoose: (item: Item) => void;
  /** What an item shows, as parts of text. */
  children: (item: Item) => ReactNode;
}

/** Items to choose from. It scrolls, draws only what is in view, and is one stop of the Tab key. */
export function List<Item>({ label, items, keyOf, current, onChoose, children }: Props<Item>) {
  const keys = useMemo(() => items.map(keyOf), [items, keyOf]);
  const { drawn, body } = useRowsInView<HTMLUListElement>(keys);
  return (
    <div ref={oneStop} className="relative min-h-0 overflow-y-auto">
      <ul aria-label={label} {...body}>
        {drawn.map(({ index, room }) => {
          const item = items[index] as Item;
          const key = keys[index] as string;
          return (
            <li
              key={key}
              aria-posinset={index + 1}
              aria-setsize={items.length}
              data-row={index}
              style={{ marginTop: room }}
            >
              <button
                type="button"
                aria-current={key === current || undefined}
                onClick={() => onChoose(item)}
                className="grid min-h-8 w-full content-center rounded-md px-2 py-1.5 text-left -outline-offset-2 hover:bg-fill aria-current:bg-accent-soft"
              >
                {children(item)}
              </button>
            </li>
          );
        })}
      </ul>
    </div>
  );
}
