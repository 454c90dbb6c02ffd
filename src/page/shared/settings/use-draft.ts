import { useState } from 'react';

/** An edited copy of a saved value. It follows the saved one until it is edited; what was edited stays. */
export function useDraft<Value>(saved: Value): [draft: Value, setDraft: (draft: Value) => void] {
  const [state, setState] = useState({ saved, draft: saved });
  if (!isSame(saved, state.saved)) setState(follow(state, saved));
  return [state.draft, (draft) => setState((last) => ({ ...last, draft }))];
}

export const follow = <Value>(last: { saved: Value; draft: Value }, saved: Value) => ({
  saved,
  draft: isSame(last.draft, last.saved) ? saved : last.draft,
});

/** Of plain values, or of records of them. */
export function isSame<Value>(a: Value, b: Value): boolean {
  if (!isRecord(a) || !isRecord(b)) return Object.is(a, b);
  return Object.keys({ ...a, ...b }).every((key) => Object.is(a[key], b[key]));
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
