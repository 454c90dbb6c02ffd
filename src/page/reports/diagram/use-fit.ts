import { type RefObject, useLayoutEffect, useState } from 'react';
import { type DiagramLayout, nodeHeight, nodeWidth } from './diagram-layout.js';

const MAX_HEIGHT = 520;

type Size = Pick<DiagramLayout, 'width' | 'height'>;

/** What a drawing is scaled by to be seen whole: it is never enlarged, and no narrow window makes it tiny. */
export const fitFactor = ({ width, height }: Size, room: number): number =>
  Math.min(1, Math.max(0.2, room / width), MAX_HEIGHT / height);

/** How much room the drawing has in the window. */
export function useRoom(viewport: RefObject<HTMLElement | null>, { width }: Size): number {
  const [room, setRoom] = useState(width);
  useLayoutEffect(() => {
    const element = viewport.current;
    if (!element) return;
    const measure = () => element.clientWidth && setRoom(element.clientWidth);
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [viewport]);
  return room;
}

/** What a sheet has left below the title of the report. */
const SHEET_HEIGHT = 1_080;
const LEAST_READABLE = 0.7;

/** A drawing, or a part of it that has a sheet for itself. */
export interface Part extends Size {
  left: number;
  top: number;
}

/** Paper cannot be scrolled: where names would be too small on one sheet, several show the drawing in parts. */
export function partsForPaper(layout: Size, room: number): { scale: number; parts: Part[] } {
  const whole = Math.min(1, room / layout.width, SHEET_HEIGHT / layout.height);
  const scale = Math.max(whole, LEAST_READABLE);
  const columns = cut(layout.width, room / scale, nodeWidth);
  const rows = cut(layout.height, SHEET_HEIGHT / scale, nodeHeight);
  const parts = rows.flatMap(([top, height]) => columns.map(([left, width]) => ({ left, top, width, height })));
  return { scale, parts };
}

/** Gives where each piece begins and how long it is. They overlap, so that every node is whole on one of them. */
function cut(length: number, piece: number, overlap: number): [start: number, length: number][] {
  const step = piece - overlap;
  const count = Math.max(1, Math.ceil((length - overlap) / step - 1e-6));
  return Array.from({ length: count }, (_, index) => [index * step, Math.min(piece, length - index * step)]);
}
