import { type FocusEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { type DrawnRow, drawRows, type Span, spanOf } from './rows-in-view.js';
import { usePrinting } from './use-printing.js';

const FIRST_ROWS = 40;
const FIRST_HEIGHT = 32;
/** Drawn above and below the window, so that quick scrolling shows no holes. */
const MARGIN = 200;

interface Rows<Body extends HTMLElement> {
  drawn: DrawnRow[];
  /** For the element whose children the rows are, each with its number as `data-row`. */
  body: { ref: RefObject<Body | null>; onFocus: (event: FocusEvent) => void };
}

/** Of a thousand rows, only those are drawn that somebody can see, whatever it is that scrolls. Each has its own height. */
export function useRowsInView<Body extends HTMLElement>(keys: readonly string[]): Rows<Body> {
  const ref = useRef<Body>(null);
  const [measured] = useState(() => new Map<string, number>());
  const [span, setSpan] = useState<Span>({ from: 0, to: FIRST_ROWS });
  const [focused, setFocused] = useState<string>();
  const isPrinting = usePrinting();
  const [likely = FIRST_HEIGHT] = measured.values();
  const heights = () => keys.map((key) => measured.get(key) ?? likely);

  const look = (): Span => {
    const body = ref.current;
    if (!body?.offsetHeight) return span; // in a tab that is not in front
    for (const row of body.querySelectorAll<HTMLElement>(':scope > [data-row]')) {
      const key = keys[Number(row.dataset.row)];
      if (key !== undefined) measured.set(key, row.getBoundingClientRect().height);
    }
    const { top } = body.getBoundingClientRect();
    const next = spanOf(heights(), -top - MARGIN, window.innerHeight - top + MARGIN);
    return next.from === span.from && next.to === span.to ? span : next;
  };
  const latest = useRef(look);
  useLayoutEffect(() => {
    latest.current = look;
    setSpan(look());
  });
  useEffect(() => {
    // At once: rows that came later would leave the window empty for a moment.
    const update = () => flushSync(() => setSpan(latest.current()));
    const resized = new ResizeObserver(update);
    if (ref.current) resized.observe(ref.current);
    const ended = new AbortController();
    for (const event of ['scroll', 'resize']) {
      window.addEventListener(event, update, { capture: true, passive: true, signal: ended.signal });
    }
    return () => {
      resized.disconnect();
      ended.abort();
    };
  }, []);

  const onFocus = ({ target }: FocusEvent) => {
    const row = target.closest<HTMLElement>('[data-row]');
    if (row) setFocused(keys[Number(row.dataset.row)]);
  };
  const shown = isPrinting ? { from: 0, to: keys.length } : span;
  return { drawn: drawRows(heights(), shown, focused ? keys.indexOf(focused) : -1), body: { ref, onFocus } };
}
