import { type RefObject, useEffect, useState } from 'react';
import type { Bridge } from '../shared/bridge.js';
import { useActive } from '../shared/use-active.js';
import { contentOf, kindOf, type ResultSource } from './describe-result.js';
import { readResult } from './read-result.js';
import { inTurn } from './reading-turns.js';

/** The text of a result. That of a new version takes the place of the old one when it has been read. */
export function useResultText(api: Bridge, { output, preview }: ResultSource, card: RefObject<HTMLElement | null>) {
  const version = output && kindOf({ output }) !== 'other' ? `${output.path}:${output.sha256}` : '';
  const [read, setRead] = useState({ version: '', text: preview ? contentOf(preview) : '', error: '' });
  const isOutdated = version !== read.version;
  const active = useActive();
  useEffect(() => {
    if (!output || !isOutdated || !active) return;
    const ended = new AbortController();
    const { signal } = ended;
    const isInView = () => {
      const { top = 0, bottom = 0 } = card.current?.getBoundingClientRect() ?? {};
      return bottom > 0 && top < window.innerHeight;
    };
    inTurn(isInView, async () => {
      signal.throwIfAborted();
      return readResult(api, output, signal);
    }).then(
      (text) => setRead({ version, text, error: '' }),
      ({ message }: Error) => signal.aborted || setRead({ version, text: '', error: message }),
    );
    return () => ended.abort();
  }, [api, version, isOutdated, active]);
  return { ...read, isLoading: isOutdated };
}
