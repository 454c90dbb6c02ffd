/** So near to the end, somebody who scrolls down wants to be there. */
const NEAR_PX = 24;

/** Events by which a reader scrolls, and for how long after one of them a movement counts as the reader's. */
const gestures = ['wheel', 'touchmove', 'pointerdown', 'keydown'];
const GESTURE_MS = 500;

/** Keeps the end of a conversation in view while it grows, unless the reader is somewhere else. */
export class EndKeeper {
  #viewport: HTMLElement | undefined;
  #isFollowing = true;
  #isReading = false;
  #top = 0;
  /** Of all that scrolls, when it was looked at last. */
  #height = 0;
  #gestureAt = Number.NEGATIVE_INFINITY;

  /** A reference for the column of messages, whose parent scrolls. */
  readonly attach = (column: HTMLElement | null): (() => void) | undefined => {
    const viewport = column?.parentElement;
    if (!viewport) return undefined;
    const onScroll = () => this.#onScroll(viewport);
    const observer = new ResizeObserver(() => this.#keep());
    observer.observe(viewport);
    observer.observe(column);
    viewport.addEventListener('scroll', onScroll, { passive: true });
    for (const gesture of gestures) viewport.addEventListener(gesture, this.#onGesture, { passive: true });
    this.#viewport = viewport;
    return () => {
      this.#viewport = undefined;
      observer.disconnect();
      viewport.removeEventListener('scroll', onScroll);
      for (const gesture of gestures) viewport.removeEventListener(gesture, this.#onGesture);
    };
  };

  /** The user has said something, and wants to see what comes of it. */
  toEnd(): void {
    this.#isFollowing = true;
    this.readOn();
  }

  /** Up or down by what fits into the view, but for a line or two. */
  turnPages(count: number): void {
    const viewport = this.#viewport;
    this.#onGesture();
    viewport?.scrollBy({ top: count * viewport.clientHeight * 0.9 });
  }

  /** Thoughts or steps were opened or closed. While any are open, nothing moves but what the reader moves. */
  readonly onToggle = (): void => {
    requestAnimationFrame(() => {
      const isOpen = this.#viewport?.querySelector('[data-thoughts][data-state=open]');
      this.#setReading(Boolean(isOpen));
    });
  };

  /** What is open belongs to an earlier turn or to another conversation. */
  readOn(): void {
    this.#setReading(false);
  }

  /** Puts messages before the first one without moving what is in view. */
  growAbove(draw: () => void): void {
    const viewport = this.#viewport;
    const { scrollTop = 0, scrollHeight = 0 } = viewport ?? {};
    draw();
    const isAnchored = scrollTop > 0 && !this.#isReading; // by the browser
    if (viewport && !isAnchored) viewport.scrollTop = scrollTop + viewport.scrollHeight - scrollHeight;
  }

  #setReading(isReading: boolean): void {
    this.#isReading = isReading;
    if (this.#viewport) this.#viewport.style.overflowAnchor = isReading ? 'none' : '';
    this.#keep();
  }

  #keep(): void {
    const viewport = this.#viewport;
    if (!viewport) return;
    this.#height = viewport.scrollHeight;
    if (!this.#isFollowing || this.#isReading || isSelecting(viewport)) return;
    viewport.scrollTop = viewport.scrollHeight;
    this.#top = viewport.scrollTop;
  }

  readonly #onGesture = (): void => {
    this.#gestureAt = performance.now();
  };

  #onScroll({ scrollTop, scrollHeight, clientHeight }: HTMLElement): void {
    if (!clientHeight) return; // behind another tab
    const left = scrollHeight - clientHeight - scrollTop;
    // While messages shrink and grow again, the browser may have moved them.
    const isReader = scrollHeight === this.#height || performance.now() - this.#gestureAt < GESTURE_MS;
    if (scrollTop < this.#top && left > 1 && isReader) this.#isFollowing = false;
    else if (scrollTop > this.#top && left < NEAR_PX) this.#isFollowing = true;
    this.#top = scrollTop;
    this.#height = scrollHeight;
  }
}

/** Words that somebody marks must not move away below the mouse. Left behind, they hold up nobody. */
function isSelecting(viewport: HTMLElement): boolean {
  const selection = getSelection();
  if (selection?.isCollapsed !== false || !viewport.contains(selection.anchorNode)) return false;
  const words = selection.getRangeAt(0).getBoundingClientRect();
  const view = viewport.getBoundingClientRect();
  return words.bottom > view.top && words.top < view.bottom;
}
