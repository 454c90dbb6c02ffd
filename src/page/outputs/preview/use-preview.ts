import { useEffect, useRef, useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import { useActive } from '../../shared/use-active.js';
import { type Preview, readPreview } from './read-preview.js';

export interface PreviewView {
  /** Undefined until the file has been read. It stays while it is read again, and when that fails. */
  preview: Preview | undefined;
  error: string;
}

/** Shows a file as it is now. It is looked at again whenever `round` is another, as long as somebody can see it. */
export function usePreview(api: Bridge, path: string | undefined, round: number, isAlone = false): PreviewView {
  const active = useActive();
  const [view, setView] = useState<PreviewView & { path: string | undefined }>();
  const last = useRef<Preview>(undefined);
  useEffect(() => {
    if (!path || !active) return;
    const ended = new AbortController();
    const { signal } = ended;
    const known = last.current?.path === path ? last.current : undefined;
    readPreview(api, path, signal, { last: known, isAlone }).then(
      (preview) => {
        if (signal.aborted) return;
        last.current = preview;
        setView({ path, preview, error: '' });
      },
      ({ message }: Error) => {
        if (!signal.aborted) setView({ path, preview: known, error: message || t('Could not preview the file.') });
      },
    );
    return () => ended.abort();
  }, [api, path, round, isAlone, active]);
  return view && view.path === path ? view : { preview: undefined, error: '' };
}
