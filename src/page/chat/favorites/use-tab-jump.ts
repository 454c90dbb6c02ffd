import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { flushSync } from 'react-dom';

interface Jump {
  field: RefObject<HTMLInputElement | null>;
  trigger: RefObject<HTMLButtonElement | null>;
  isOpen: boolean;
  setOpen: (isOpen: boolean) => void;
}

/** Whatever else takes the Tab key while it is open. */
const above = 'dialog:modal, [role=dialog], [role=alertdialog], [role=menu], [role=listbox]';
/** A click beside them gives the focus to the part of the page around it, or to nothing. */
const controls = 'a, button, input, select, textarea, summary, iframe, tr, [role]:not([role=tabpanel])';

/**
 * The Tab key leads into a field when no control has the focus, and back. Whoever tabs through the page is never taken
 * away: only a press of the mouse makes the key jump again.
 */
export function useTabJump(jump: Jump): { forget: () => void } {
  const latest = useRef(jump);
  useLayoutEffect(() => {
    latest.current = jump;
  });
  const back = useRef<{ place: HTMLElement; closes: boolean }>(undefined);

  useEffect(() => {
    let isTabbing = false;

    const jumpTo = (place: HTMLElement) => {
      const { field, isOpen, setOpen } = latest.current;
      flushSync(() => setOpen(true));
      field.current?.focus();
      if (document.activeElement !== field.current) return false;
      back.current = { place, closes: !isOpen };
      return true;
    };
    const jumpBack = ({ place, closes }: { place: HTMLElement; closes: boolean }) => {
      const { trigger, setOpen } = latest.current;
      back.current = undefined;
      isTabbing = true; // the next press leads on
      if (closes) flushSync(() => setOpen(false));
      place.focus();
      if (document.activeElement === document.body) trigger.current?.focus();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      const { key, repeat, isComposing, defaultPrevented } = event;
      if (key !== 'Tab' || isComposing || defaultPrevented) return;
      const { activeElement } = document;
      const isPlain = !event.shiftKey && !event.ctrlKey && !event.metaKey && !event.altKey;
      const isFree = activeElement instanceof HTMLElement && !activeElement.matches(controls) && !isTabbing;
      if (isPlain && back.current && activeElement === latest.current.field.current) {
        event.preventDefault();
        if (!repeat) jumpBack(back.current);
      } else if (isPlain && isFree && !repeat && !document.querySelector(above) && jumpTo(activeElement)) {
        event.preventDefault();
      } else isTabbing = true;
    };
    const onPointerDown = () => {
      isTabbing = false;
    };
    const ended = new AbortController();
    window.addEventListener('keydown', onKeyDown, { signal: ended.signal });
    window.addEventListener('pointerdown', onPointerDown, { capture: true, signal: ended.signal });
    return () => ended.abort();
  }, []);

  return {
    forget: () => {
      back.current = undefined;
    },
  };
}
