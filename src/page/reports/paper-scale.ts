import { type RefObject, useMemo } from 'react';
import { usePrinting } from '../shared/kit/use-printing.js';

/** Of a printed report, without the margins of its cards. */
const PAPER_WIDTH = 880;

/** How much smaller a part of a report is on paper than in the window. Undefined while nothing is being printed. */
export function usePaperScale(part: RefObject<HTMLElement | null>): number | undefined {
  const isPrinting = usePrinting();
  return useMemo(() => {
    const report = isPrinting && part.current?.closest('[data-report]');
    return report ? Math.min(1, PAPER_WIDTH / report.clientWidth) : undefined;
  }, [isPrinting, part]);
}
