import { type RefObject, useLayoutEffect, useState } from 'react';
import type { DiagramLayout } from './diagram-layout.js';

const MAX_HEIGHT = 520;

/** What a drawing is scaled by to be seen whole: it is never enlarged, and no narrow window makes it tiny. */
export const fitFactor = ({ width, height }: Pick<DiagramLayout, 'width' | 'height'>, room: number): number =>
  Math.min(1, Math.max(0.2, room / width), MAX_HEIGHT / height);

export function useFit(viewport: RefObject<HTMLElement | null>, layout: DiagramLayout): number {
  const [fit, setFit] = useState(1);
  useLayoutEffect(() => {
    const element = viewport.current;
    if (!element) return;
    const measure = () => element.clientWidth && setFit(fitFactor(layout, element.clientWidth));
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [viewport, layout]);
  return fit;
}
