import { type RefObject, useLayoutEffect, useState } from 'react';
import { usePrinting } from '../../shared/kit/use-printing.js';
import type { DiagramLayout } from './diagram-layout.js';

const MAX_HEIGHT = 520;
/** Of a report on paper. */
const SHEET_WIDTH = 900;

type Size = Pick<DiagramLayout, 'width' | 'height'>;

/** What a drawing is scaled by to be seen whole: it is never enlarged, and no narrow window makes it tiny. */
export const fitFactor = ({ width, height }: Size, room: number): number =>
  Math.min(1, Math.max(0.2, room / width), MAX_HEIGHT / height);

/** Paper shows the whole drawing, however far somebody has zoomed into it. */
export function useScale(viewport: RefObject<HTMLElement | null>, layout: Size, zoom: number): number {
  const [room, setRoom] = useState(layout.width);
  const isPrinting = usePrinting();
  useLayoutEffect(() => {
    const element = viewport.current;
    if (!element) return;
    const measure = () => element.clientWidth && setRoom(element.clientWidth);
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [viewport]);
  if (!isPrinting) return fitFactor(layout, room) * zoom;
  const share = Math.min(1, SHEET_WIDTH / window.innerWidth);
  return Math.min(1, (room * share) / layout.width, MAX_HEIGHT / layout.height);
}
