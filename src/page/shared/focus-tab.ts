/** When the button that had the focus is gone, or behind another tab, the keyboard goes on from the tab in front. */
export function focusTab(): void {
  if (document.activeElement !== document.body) return;
  document.querySelector<HTMLElement>('[role=tab][aria-selected=true]')?.focus();
}
