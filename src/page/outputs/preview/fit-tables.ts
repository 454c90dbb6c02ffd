/** Between the margins of an A4 sheet, and of a letter. */
const PAPER_WIDTH = 700;

/** For `ref`: paper cannot be scrolled, so tables that are too wide for it are printed smaller. */
export function fitTables(area: HTMLElement | null) {
  if (!area) return;
  const shrink = () => {
    const tables = [...area.querySelectorAll('table')];
    for (const { style } of tables) style.width = 'min-content';
    const widths = tables.map(({ offsetWidth }) => offsetWidth);
    tables.forEach(({ style }, index) => {
      style.width = '';
      style.zoom = String(Math.min(1, PAPER_WIDTH / (widths[index] || 1)));
    });
  };
  const restore = () => {
    for (const { style } of area.querySelectorAll('table')) style.zoom = '';
  };
  addEventListener('beforeprint', shrink);
  addEventListener('afterprint', restore);
  return () => {
    removeEventListener('beforeprint', shrink);
    removeEventListener('afterprint', restore);
  };
}
