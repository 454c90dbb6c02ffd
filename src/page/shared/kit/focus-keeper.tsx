import { type ComponentProps, useEffect, useRef } from 'react';

/**
 * A section whose controls come and go. When the one with the focus goes, the section takes it, so that the keyboard
 * continues from there instead of starting over.
 */
export function FocusKeeper(props: ComponentProps<'section'>) {
  const section = useRef<HTMLElement>(null);
  useEffect(() => (section.current ? keepFocus(section.current) : undefined), []);
  return <section ref={section} tabIndex={-1} {...props} />;
}

const keepers = new Set<Node>();

/** Any part of the section may be drawn anew by itself, so the document says what is gone. */
function keepFocus(section: HTMLElement): () => void {
  /** What has the focus, and all that it is in. */
  let held = section.contains(document.activeElement) ? placesOf(document.activeElement) : [];
  const take = ({ target }: FocusEvent) => {
    held = placesOf(target as Node);
  };
  // Browsers tell of this before they remove an element, too.
  const release = ({ target }: FocusEvent) =>
    queueMicrotask(() => {
      if (held[0] === target && held[0]?.isConnected) held = [];
    });
  const gone = new MutationObserver(() => {
    if (!held[0] || held[0].isConnected) return;
    const next = held.find((place) => keepers.has(place) && place.isConnected); // the innermost one
    held = [];
    // The focus has fallen to the page, or to the dialog around, which looks after it too.
    if (next && document.activeElement?.contains(next)) (next as HTMLElement).focus();
  });
  keepers.add(section);
  section.addEventListener('focusin', take);
  section.addEventListener('focusout', release);
  gone.observe(section, { childList: true, subtree: true });
  return () => {
    keepers.delete(section);
    section.removeEventListener('focusin', take);
    section.removeEventListener('focusout', release);
    gone.disconnect();
  };
}

function placesOf(element: Node | null): Node[] {
  const places: Node[] = [];
  for (let place = element; place; place = place.parentNode) places.push(place);
  return places;
}
