const inRows = '[data-row] :is(a[href], button, input, select, textarea, [tabindex]), [data-row][tabindex]';
const currentRow = '[data-row]:is([aria-selected=true], :has([aria-current]))';
/** Fields in which left and right move in the text. */
const typing = 'input:not([type=checkbox], [type=radio]), textarea';
/** Fields in which up and down change the value. */
const turning = 'textarea, select, [type=number], [type=datetime-local]';
const PAGE_ROWS = 10;

/**
 * As the `ref` of a frame around rows, each marked with `data-row`, which holds its number where not all are drawn.
 * They are one stop of the Tab key: up and down lead from row to row, left and right to what is in one. From a search
 * field in the frame, they lead into the rows.
 */
export function oneStop(frame: HTMLElement | null): (() => void) | undefined {
  if (!frame) return undefined;
  let stop: HTMLElement | undefined;
  /** The number of the row with the stop, which is known even when that is gone. */
  let place: number | undefined;
  let hasFocus = false;
  const rows = () => [...frame.querySelectorAll<HTMLElement>('[data-row]')];

  /** Chooses another stop when the last one is gone: in the row at its place, or at first in the current one. */
  const settle = () => {
    if (!stop?.isConnected) {
      const current = place === undefined ? frame.querySelector<HTMLElement>(currentRow) : undefined;
      stop = stopsIn(current ?? rows().find((row) => numberOf(row) >= (place ?? 0)) ?? rows().at(-1))[0];
      const next = stop ?? frame.closest<HTMLElement>('[tabindex]'); // without rows, the keyboard goes on close by
      if (hasFocus && document.activeElement?.contains(frame)) next?.focus(); // it has fallen to what is around
    }
    for (const control of frame.querySelectorAll<HTMLElement>(inRows)) control.tabIndex = control === stop ? 0 : -1;
  };
  const onFocus = ({ target }: FocusEvent) => {
    const row = rowOf(target);
    if (!row) return;
    if (stop) stop.tabIndex = -1;
    stop = target as HTMLElement;
    stop.tabIndex = 0;
    place = numberOf(row);
    hasFocus = true;
  };
  const onBlur = () => {
    // What is being removed loses the focus too, but is still there until that is done.
    queueMicrotask(() => {
      if (stop?.isConnected) hasFocus = frame.contains(document.activeElement);
    });
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const from = event.target as HTMLElement;
    if (event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return;
    const next = sideways(event.key, from) ?? upright(event.key, from, rows(), rowOf(stop));
    if (!next) return;
    event.preventDefault(); // nor does a button that opens a menu take the key for itself
    next.focus({ preventScroll: true });
    next.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  };

  const observer = new MutationObserver(settle);
  observer.observe(frame, { childList: true, subtree: true });
  frame.addEventListener('focusin', onFocus);
  frame.addEventListener('focusout', onBlur);
  frame.addEventListener('keydown', onKeyDown);
  settle();
  return () => observer.disconnect();
}

const numberOf = (row: HTMLElement) => Number(row.dataset.row);
const rowOf = (target: EventTarget | null | undefined) =>
  target instanceof Element ? (target.closest<HTMLElement>('[data-row]') ?? undefined) : undefined;

/** The row itself comes first, if it can have the focus. */
function stopsIn(row: HTMLElement | undefined): HTMLElement[] {
  const elements = row ? [row, ...row.querySelectorAll<HTMLElement>('*')] : [];
  return elements.filter((element) => element.matches(inRows) && !element.matches(':disabled, [aria-hidden=true]'));
}

function sideways(key: string, from: HTMLElement): HTMLElement | undefined {
  const step = { ArrowRight: 1, ArrowLeft: -1 }[key];
  if (!step || from.matches(typing)) return undefined;
  const stops = stopsIn(rowOf(from));
  return stops[stops.indexOf(from) + step];
}

/** Leads to the control that stands right below or above. */
function upright(key: string, from: HTMLElement, rows: HTMLElement[], current: HTMLElement | undefined) {
  if (from.matches(turning)) return undefined;
  const row = rowOf(from);
  const next = row ? rowAfter(key, from, rows, row) : key === 'ArrowDown' ? current : undefined;
  const stops = stopsIn(next);
  if (!row || from === row) return stops[0];
  const { left } = from.getBoundingClientRect();
  const distance = (stop: HTMLElement) => Math.abs(stop.getBoundingClientRect().left - left);
  const inside = stops.filter((stop) => stop !== next);
  return inside.sort((a, b) => distance(a) - distance(b))[0] ?? stops[0];
}

function rowAfter(key: string, from: HTMLElement, rows: HTMLElement[], row: HTMLElement): HTMLElement | undefined {
  const index = rows.indexOf(row);
  if (key === 'ArrowDown') return rows[index + 1];
  if (key === 'ArrowUp') return rows[index - 1];
  if (from.matches(typing)) return undefined;
  if (key === 'Home') return rows.find((each) => numberOf(each) === 0);
  if (key === 'End') return rows.at(-1);
  if (key === 'PageDown') return rows.findLast((each) => numberOf(each) <= numberOf(row) + PAGE_ROWS);
  if (key === 'PageUp') return rows.find((each) => numberOf(each) >= Math.max(0, numberOf(row) - PAGE_ROWS));
  return undefined;
}
