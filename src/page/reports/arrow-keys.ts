interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

const directions: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowRight: [1, 0],
  ArrowLeft: [-1, 0],
  ArrowDown: [0, 1],
  ArrowUp: [0, -1],
};

/**
 * As the `ref` of a frame around items that lie wherever they like, each with `data-item` and a `tabIndex` of -1. They
 * are one stop of the Tab key: the arrow keys lead to the next one on their side, Home and End to the first and the last.
 */
export function arrowKeys(frame: Element | null): (() => void) | undefined {
  if (!frame) return undefined;
  let stop: HTMLElement | undefined;
  const items = () => [...frame.querySelectorAll<HTMLElement>('[data-item]')];
  const settleOn = (next: HTMLElement | undefined) => {
    if (stop) stop.tabIndex = -1;
    stop = next;
    if (stop) stop.tabIndex = 0;
  };
  const onFocus = ({ target }: Event) => {
    const item = (target as Element).closest<HTMLElement>('[data-item]');
    if (item) settleOn(item);
  };
  const onKeyDown = (event: Event) => {
    const { key, ctrlKey, altKey, metaKey } = event as KeyboardEvent;
    const all = items();
    const from = all.indexOf((event.target as Element).closest<HTMLElement>('[data-item]') as HTMLElement);
    if (from < 0 || ctrlKey || altKey || metaKey) return;
    const boxes = () => all.map((item) => item.getBoundingClientRect());
    const next =
      key === 'Home' ? 0 : key === 'End' ? all.length - 1 : key in directions ? nextItem(boxes(), from, key) : -1;
    const item = all[next];
    if (!item) return;
    event.preventDefault();
    item.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    item.focus({ preventScroll: true });
  };

  const observer = new MutationObserver(() => stop?.isConnected || settleOn(items()[0]));
  observer.observe(frame, { childList: true, subtree: true });
  frame.addEventListener('focusin', onFocus);
  frame.addEventListener('keydown', onKeyDown);
  settleOn(items()[0]);
  return () => observer.disconnect();
}

/** The nearest on the side of the key; -1 when nothing is there. Counted in steps across and down, it leaves none out. */
export function nextItem(boxes: readonly Box[], from: number, key: string): number {
  const [x, y] = directions[key] ?? [0, 0];
  const middles = boxes.map(({ left, top, width, height }) => [left + width / 2, top + height / 2] as const);
  const [fromX, fromY] = middles[from] ?? [0, 0];
  const distances = middles.map(([toX, toY]) => {
    const [ahead, aside] = [(toX - fromX) * x + (toY - fromY) * y, (toX - fromX) * y + (toY - fromY) * x];
    return ahead > 1 ? ahead + Math.abs(aside) : Number.POSITIVE_INFINITY;
  });
  const nearest = Math.min(...distances);
  return Number.isFinite(nearest) ? distances.indexOf(nearest) : -1;
}
