import { use, useEffect, useState } from 'react';
import { KeptEditsContext } from './kept-edits.js';

/**
 * An edited copy of a saved value. It follows the saved one until it is edited; what was edited stays. With a name, such
 * as `general.name`, it outlasts the page in a dialog that keeps its edits.
 */
export function useDraft<Value>(saved: Value, name?: string): [draft: Value, setDraft: (draft: Value) => void] {
  const kept = use(KeptEditsContext);
  const [state, setState] = useState(() => {
    const edit = name === undefined ? undefined : kept?.get(name);
    return edit ? { saved: edit.saved as Value, draft: restored(saved, edit.draft) as Value } : { saved, draft: saved };
  });
  if (!isSame(saved, state.saved)) setState(follow(state, saved));
  useEffect(() => {
    if (name !== undefined) kept?.keep(name, isSame(state.draft, state.saved) ? undefined : state);
  }, [kept, name, state]);
  return [state.draft, (draft) => setState((last) => ({ ...last, draft }))];
}

export const follow = <Value>(last: { saved: Value; draft: Value }, saved: Value) => ({
  saved,
  draft: isSame(last.draft, last.saved) ? saved : last.draft,
});

/** The draft as it was before it was written as JSON, which knows no NaN, perhaps by a version with other fields. */
function restored(saved: unknown, draft: unknown): unknown {
  if (!isObject(saved) || !isObject(draft)) return typeof saved === 'number' && draft === null ? Number.NaN : draft;
  return Object.fromEntries(
    Object.entries(saved).map(([key, value]) => [key, restored(value, key in draft ? draft[key] : value)]),
  );
}

/** Whether plain values are the same, or records of them, however deep. */
export function isSame<Value>(a: Value, b: Value): boolean {
  if (!isObject(a) || !isObject(b)) return Object.is(a, b);
  return Object.keys({ ...a, ...b }).every((key) => isSame(a[key], b[key]));
}

/** Lists are compared field by field, too. */
export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;
