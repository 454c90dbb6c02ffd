import { createContext, use, useId, useLayoutEffect, useRef } from 'react';
import type { SettingChange } from './save-changes.js';
import type { DraftEntry } from './settings-save.js';

/** The pending changes of the dialog around a section. */
export const DraftContext = createContext<Map<string, DraftEntry> | undefined>(undefined);

interface Props {
  /** What the section edits, as anything that JSON can hold. */
  value: unknown;
  /** Asked when the user saves: what applies the edits, nothing without any. It throws why they cannot be saved. */
  request: () => SettingChange | undefined;
}

/** Announces a section's edits to the dialog around it. */
export function SettingDraft({ value, request }: Props) {
  const drafts = use(DraftContext);
  const id = useId();
  const latest = useRef(request);
  const key = JSON.stringify(value);

  useLayoutEffect(() => {
    latest.current = request;
  });
  useLayoutEffect(() => {
    const last = drafts?.get(id);
    const order = last?.key === key ? last.order : performance.now();
    drafts?.set(id, { key, order, request: () => latest.current() });
  }, [drafts, id, key]);
  useLayoutEffect(() => () => void drafts?.delete(id), [drafts, id]);
  return null;
}
