import { useState } from 'react';
import { isObject, isSame } from '../../shared/settings/use-draft.js';
import type { SavedAccount } from './use-account.js';

/** What is typed of an account. Where the user has changed nothing, it follows what others save meanwhile. */
export function useAccountDraft<Draft extends object>(
  saved: SavedAccount | undefined,
  draftOf: (saved: SavedAccount | undefined) => Draft,
) {
  const [state, setState] = useState(() => ({ saved, draft: draftOf(saved) }));
  if (state.saved !== saved) {
    const { draft } = state;
    // An account that is gone can be made again from what is there.
    setState({ saved, draft: saved ? merged(draft, draftOf(state.saved), draftOf(saved)) : draft });
  }
  const change = (part: Partial<Draft>) => setState((last) => ({ ...last, draft: { ...last.draft, ...part } }));
  return [state.draft, change] as const;
}

export function merged<Value>(typed: Value, before: Value, now: Value): Value {
  if (isSame(typed, before)) return now;
  if (!isObject(typed) || !isObject(before) || !isObject(now)) return typed;
  const parts = Object.keys({ ...typed, ...now }).map((key) => [key, merged(typed[key], before[key], now[key])]);
  return Object.fromEntries(parts);
}
