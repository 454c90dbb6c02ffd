import { useMemo, useState } from 'react';

/** Gives a new value; what it does not concern stays as it is. */
export type Edit<Value> = (value: Value) => Value;

/**
 * A saved value with the user's edits on top, for lists and what else several people may change at once. When the saved
 * value changes elsewhere, the edits are made anew on that one, so that nothing is lost. A single value takes `useDraft`.
 */
export function useEdits<Value>(saved: Value): [value: Value, edit: (change: Edit<Value>) => void] {
  const [edits, setEdits] = useState<readonly Edit<Value>[]>([]);
  const value = useMemo(() => edits.reduce((last, change) => change(last), saved), [saved, edits]);
  return [value, (change) => setEdits((last) => [...last, change])];
}

/** Puts an item at the end of a list unless it is there, or takes it out. */
export function withItem<Item>(items: readonly Item[], item: Item, isWanted: boolean): Item[] {
  if (!isWanted) return items.filter((other) => other !== item);
  return items.includes(item) ? [...items] : [...items, item];
}
